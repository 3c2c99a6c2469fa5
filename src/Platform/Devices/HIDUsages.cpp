#include "Platform/Devices/HIDUsages.h"

#include <algorithm>
#include <cstdint>
#include <string_view>

namespace {

// Names of usages that follow one another.
struct UsageNames
{
    std::uint16_t page, first;
    std::string_view names;
};

constexpr UsageNames Names[] = {
    {0x01, 0x00, "GenericDesktop Pointer Mouse"},
    {0x01, 0x04, "Joystick GamePad Keyboard Keypad MultiAxisController"},
    {0x01, 0x30,
     "X Y Z Rx Ry Rz Slider Dial Wheel Hatswitch CountedBuffer ByteCount MotionWakeup Start "
     "Select"},
    {0x01, 0x40, "Vx Vy Vz Vbrx Vbry Vbrz Vno"},
    {0x01, 0x80,
     "SystemControl SystemPowerDown SystemSleep SystemWakeUp SystemContextMenu SystemMainMenu "
     "SystemAppMenu SystemMenuHelp SystemMenuExit SystemMenu SystemMenuRight SystemMenuLeft "
     "SystemMenuUp SystemMenuDown"},
    {0x01, 0x90, "DPadUp DPadDown DPadRight DPadLeft"},
    {0x02, 0x00,
     "Simulation FlightSimulationDevice AutomobileSimulationDevice TankSimulationDevice "
     "SpaceshipSimulationDevice SubmarineSimulationDevice SailingSimulationDevice "
     "MotorcycleSimulationDevice SportsSimulationDevice AirplaneSimulationDevice "
     "HelicopterSimulationDevice MagicCarpetSimulationDevice BicycleSimulationDevice"},
    {0x02, 0x20, "FlightControlStick FlightStick CyclicControl CyclicTrim FlightYoke TrackControl"},
    {0x02, 0xB0,
     "Aileron AileronTrim AntiTorqueControl AutopilotEnable ChaffRelease CollectiveControl "
     "DiveBrake ElectronicCountermeasures Elevator ElevatorTrim Rudder Throttle "
     "FlightCommunications FlareRelease LandingGear ToeBrake Trigger WeaponsArm Weapons WingFlaps "
     "Accelerator Brake Clutch Shifter Steering TurretDirection BarrelElevation DivePlane Ballast "
     "BicycleCrank HandleBars FrontBrake RearBrake"},
    {0x03, 0x00,
     "VR Belt BodySuit Flexor Glove HeadTracker HeadMountedDisplay HandTracker Oculometer Vest "
     "AnimatronicDevice"},
    {0x03, 0x20, "StereoEnable DisplayEnable"},
    {0x04, 0x00, "Sport BaseballBat GolfClub RowingMachine Treadmill"},
    {0x04, 0x30,
     "Oar Slope Rate StickSpeed StickFaceAngle StickHeelOrToe StickFollowThrough StickTempo "
     "StickType StickHeight"},
    {0x04, 0x50,
     "Putter 1Iron 2Iron 3Iron 4Iron 5Iron 6Iron 7Iron 8Iron 9Iron 10Iron 11Iron SandWedge "
     "LoftWedge PowerWedge 1Wood 3Wood 5Wood 7Wood 9Wood"},
    {0x05, 0x00, "Game 3DGameController PinballDevice GunDevice"},
    {0x05, 0x20,
     "PointofView TurnRightOrLeft PitchUpOrDown RollRightOrLeft MoveRightOrLeft "
     "MoveForwardOrBackward MoveUpOrDown LeanRightOrLeft LeanForwardOrBackward HeightOfPOV "
     "Flipper SecondaryFlipper Bump NewGame ShootBall Player GunBolt GunClip Gun GunSingleShot "
     "GunBurst GunAutomatic GunSafety GamepadFireOrJump"},
    {0x05, 0x39, "GamepadTrigger"},
    {0x07, 0x00,
     "KeyboardOrKeypad KeyboardErrorRollOver KeyboardPOSTFail KeyboardErrorUndefined KeyboardA "
     "KeyboardB KeyboardC KeyboardD KeyboardE KeyboardF KeyboardG KeyboardH KeyboardI KeyboardJ "
     "KeyboardK KeyboardL KeyboardM KeyboardN KeyboardO KeyboardP KeyboardQ KeyboardR KeyboardS "
     "KeyboardT KeyboardU KeyboardV KeyboardW KeyboardX KeyboardY KeyboardZ Keyboard1 Keyboard2 "
     "Keyboard3 Keyboard4 Keyboard5 Keyboard6 Keyboard7 Keyboard8 Keyboard9 Keyboard0 "
     "KeyboardReturnOrEnter KeyboardEscape KeyboardDeleteOrBackspace KeyboardTab KeyboardSpacebar "
     "KeyboardHyphen KeyboardEqualSign KeyboardOpenBracket KeyboardCloseBracket KeyboardBackslash "
     "KeyboardNonUSPound KeyboardSemicolon KeyboardQuote KeyboardGraveAccentAndTilde "
     "KeyboardComma KeyboardPeriod KeyboardSlash KeyboardCapsLock KeyboardF1 KeyboardF2 "
     "KeyboardF3 KeyboardF4 KeyboardF5 KeyboardF6 KeyboardF7 KeyboardF8 KeyboardF9 KeyboardF10 "
     "KeyboardF11 KeyboardF12 KeyboardPrintScreen KeyboardScrollLock KeyboardPause KeyboardInsert "
     "KeyboardHome KeyboardPageUp KeyboardDeleteForward KeyboardEnd KeyboardPageDown "
     "KeyboardRightArrow KeyboardLeftArrow KeyboardDownArrow KeyboardUpArrow KeypadNumLock "
     "KeypadSlash KeypadAsterisk KeypadHyphen KeypadPlus KeypadEnter Keypad1 Keypad2 Keypad3 "
     "Keypad4 Keypad5 Keypad6 Keypad7 Keypad8 Keypad9 Keypad0 KeypadPeriod KeyboardNonUSBackslash "
     "KeyboardApplication KeyboardPower KeypadEqualSign KeyboardF13 KeyboardF14 KeyboardF15 "
     "KeyboardF16 KeyboardF17 KeyboardF18 KeyboardF19 KeyboardF20 KeyboardF21 KeyboardF22 "
     "KeyboardF23 KeyboardF24 KeyboardExecute KeyboardHelp KeyboardMenu KeyboardSelect "
     "KeyboardStop KeyboardAgain KeyboardUndo KeyboardCut KeyboardCopy KeyboardPaste KeyboardFind "
     "KeyboardMute KeyboardVolumeUp KeyboardVolumeDown KeyboardLockingCapsLock "
     "KeyboardLockingNumLock KeyboardLockingScrollLock KeypadComma KeypadEqualSignAS400 "
     "KeyboardInternational1 KeyboardInternational2 KeyboardInternational3 KeyboardInternational4 "
     "KeyboardInternational5 KeyboardInternational6 KeyboardInternational7 KeyboardInternational8 "
     "KeyboardInternational9 KeyboardLANG1 KeyboardLANG2 KeyboardLANG3 KeyboardLANG4 "
     "KeyboardLANG5 KeyboardLANG6 KeyboardLANG7 KeyboardLANG8 KeyboardLANG9 "
     "KeyboardAlternateErase KeyboardSysReqOrAttention KeyboardCancel KeyboardClear KeyboardPrior "
     "KeyboardReturn KeyboardSeparator KeyboardOut KeyboardOper KeyboardClearOrAgain "
     "KeyboardCrSelOrProps KeyboardExSel"},
    {0x07, 0xE0,
     "KeyboardLeftControl KeyboardLeftShift KeyboardLeftAlt KeyboardLeftGUI KeyboardRightControl "
     "KeyboardRightShift KeyboardRightAlt KeyboardRightGUI"},
    {0x08, 0x00,
     "LEDs NumLock CapsLock ScrollLock Compose Kana Power Shift DoNotDisturb Mute ToneEnable "
     "HighCutFilter LowCutFilter EqualizerEnable SoundFieldOn SurroundOn Repeat Stereo "
     "SamplingRateDetect Spinning CAV CLV RecordingFormatDetect OffHook Ring MessageWaiting "
     "DataMode BatteryOperation BatteryOK BatteryLow Speaker HeadSet Hold Microphone Coverage "
     "NightMode SendCalls CallPickup Conference StandBy CameraOn CameraOff OnLine OffLine Busy "
     "Ready PaperOut PaperJam Remote Forward Reverse Stop Rewind FastForward Play Pause Record "
     "Error Usage UsageInUseIndicator UsageMultiModeIndicator IndicatorOn IndicatorFlash "
     "IndicatorSlowBlink IndicatorFastBlink IndicatorOff FlashOnTime SlowBlinkOnTime "
     "SlowBlinkOffTime FastBlinkOnTime FastBlinkOffTime UsageIndicatorColor IndicatorRed "
     "IndicatorGreen IndicatorAmber GenericIndicator SystemSuspend ExternalPowerConnected"},
    {0x09, 0x00, "Button"},
    {0x0B, 0x00,
     "Telephony Phone AnsweringMachine MessageControls Handset Headset TelephonyKeyPad "
     "ProgrammableButton"},
    {0x0B, 0x20,
     "HookSwitch Flash Feature Hold Redial Transfer Drop Park ForwardCalls AlternateFunction Line "
     "SpeakerPhone Conference RingEnable Ring PhoneMute CallerID"},
    {0x0B, 0x50, "SpeedDial StoreNumber RecallNumber PhoneDirectory"},
    {0x0B, 0x70, "VoiceMail ScreenCalls DoNotDisturb Message AnswerOnOrOff"},
    {0x0B, 0x90,
     "InsideDialTone OutsideDialTone InsideRingTone OutsideRingTone PriorityRingTone "
     "InsideRingback PriorityRingback LineBusyTone ReorderTone CallWaitingTone ConfirmationTone1 "
     "ConfirmationTone2 TonesOff OutsideRingback"},
    {0x0B, 0xB0,
     "PhoneKey0 PhoneKey1 PhoneKey2 PhoneKey3 PhoneKey4 PhoneKey5 PhoneKey6 PhoneKey7 PhoneKey8 "
     "PhoneKey9 PhoneKeyStar PhoneKeyPound PhoneKeyA PhoneKeyB PhoneKeyC PhoneKeyD"},
    {0x0C, 0x00, "Consumer ConsumerControl NumericKeyPad ProgrammableButtons"},
    {0x0C, 0x20, "Plus10 Plus100 AMOrPM"},
    {0x0C, 0x30, "Power Reset Sleep SleepAfter SleepMode Illumination FunctionButtons"},
    {0x0C, 0x40,
     "Menu MenuPick MenuUp MenuDown MenuLeft MenuRight MenuEscape MenuValueIncrease "
     "MenuValueDecrease"},
    {0x0C, 0x60, "DataOnScreen ClosedCaption ClosedCaptionSelect VCROrTV BroadcastMode Snapshot Still"},
    {0x0C, 0x80,
     "Selection Assign ModeStep RecallLast EnterChannel OrderMovie Channel MediaSelection "
     "MediaSelectComputer MediaSelectTV MediaSelectWWW MediaSelectDVD MediaSelectTelephone "
     "MediaSelectProgramGuide MediaSelectVideoPhone MediaSelectGames MediaSelectMessages "
     "MediaSelectCD MediaSelectVCR MediaSelectTuner Quit Help MediaSelectTape MediaSelectCable "
     "MediaSelectSatellite MediaSelectSecurity MediaSelectHome MediaSelectCall ChannelIncrement "
     "ChannelDecrement Media"},
    {0x0C, 0xA0, "VCRPlus Once Daily Weekly Monthly"},
    {0x0C, 0xB0,
     "Play Pause Record FastForward Rewind ScanNextTrack ScanPreviousTrack Stop Eject RandomPlay "
     "SelectDisc EnterDisc Repeat Tracking TrackNormal SlowTracking FrameForward FrameBack Mark "
     "ClearMark RepeatFromMark ReturnToMark SearchMarkForward SearchMarkBackwards CounterReset "
     "ShowCounter TrackingIncrement TrackingDecrement StopOrEject PlayOrPause PlayOrSkip"},
    {0x0C, 0xE0,
     "Volume Balance Mute Bass Treble BassBoost SurroundMode Loudness MPX VolumeIncrement "
     "VolumeDecrement"},
    {0x0C, 0xF0, "Speed PlaybackSpeed StandardPlay LongPlay ExtendedPlay Slow"},
    {0x0C, 0x100,
     "FanEnable FanSpeed LightEnable LightIlluminationLevel ClimateControlEnable RoomTemperature "
     "SecurityEnable FireAlarm PoliceAlarm"},
    {0x0C, 0x143, "ALNextTaskOrApplication"},
    {0x0C, 0x150, "BalanceRight BalanceLeft BassIncrement BassDecrement TrebleIncrement TrebleDecrement"},
    {0x0C, 0x160,
     "SpeakerSystem ChannelLeft ChannelRight ChannelCenter ChannelFront ChannelCenterFront "
     "ChannelSide ChannelSurround ChannelLowFrequencyEnhancement ChannelTop ChannelUnknown"},
    {0x0C, 0x170,
     "SubChannel SubChannelIncrement SubChannelDecrement AlternateAudioIncrement "
     "AlternateAudioDecrement"},
    {0x0C, 0x180,
     "ApplicationLaunchButtons ALLaunchButtonConfigurationTool ALProgrammableButtonConfiguration "
     "ALConsumerControlConfiguration ALWordProcessor ALTextEditor ALSpreadsheet ALGraphicsEditor "
     "ALPresentationApp ALDatabaseApp ALEmailReader ALNewsreader ALVoicemail "
     "ALContactsOrAddressBook ALCalendarOrSchedule ALTaskOrProjectManager "
     "ALLogOrJournalOrTimecard ALCheckbookOrFinance ALCalculator ALAOrVCaptureOrPlayback "
     "ALLocalMachineBrowser ALLANOrWANBrowser ALInternetBrowser ALRemoteNetworkingOrISPConnect "
     "ALNetworkConference ALNetworkChat ALTelephonyOrDialer ALLogon ALLogoff ALLogonOrLogoff "
     "ALTerminalLockOrScreensaver ALControlPanel ALCommandLineProcessorOrRun "
     "ALProcessOrTaskManager AL"},
    {0x0C, 0x1A4, "ALPreviousTaskOrApplication ALPreemptiveHaltTaskOrApplication"},
    {0x0C, 0x200,
     "GenericGUIApplicationControls ACNew ACOpen ACClose ACExit ACMaximize ACMinimize ACSave "
     "ACPrint ACProperties"},
    {0x0C, 0x21A,
     "ACUndo ACCopy ACCut ACPaste AC ACFind ACFindandReplace ACSearch ACGoTo ACHome ACBack "
     "ACForward ACStop ACRefresh ACPreviousLink ACNextLink ACBookmarks ACHistory ACSubscriptions "
     "ACZoomIn ACZoomOut ACZoom ACFullScreenView ACNormalView ACViewToggle ACScrollUp "
     "ACScrollDown ACScroll ACPanLeft ACPanRight ACPan ACNewWindow ACTileHorizontally "
     "ACTileVertically ACFormat"},
    {0x0D, 0x00,
     "Digitizer Digitizer Pen LightPen TouchScreen TouchPad WhiteBoard CoordinateMeasuringMachine "
     "3DDigitizer StereoPlotter ArticulatedArm Armature MultiplePointDigitizer FreeSpaceWand"},
    {0x0D, 0x20, "Stylus Puck Finger"},
    {0x0D, 0x30,
     "TipPressure BarrelPressure InRange Touch Untouch Tap Quality DataValid TransducerIndex "
     "TabletFunctionKeys ProgramChangeKeys BatteryStrength Invert XTilt YTilt Azimuth Altitude "
     "Twist TipSwitch SecondaryTipSwitch BarrelSwitch Eraser TabletPick"},
    {0x0F, 0x00, "PhysicalInterfaceDevice PhysicalInterfaceDevice"},
    {0x0F, 0x20,
     "Normal SetEffectReport EffectBlockIndex ParamBlockOffset ROM_Flag EffectType "
     "ET_ConstantForce ET_Ramp ET_CustomForceData"},
    {0x0F, 0x30, "ET_Square ET_Sine ET_Triangle ET_SawtoothUp ET_SawtoothDown"},
    {0x0F, 0x40, "ET_Spring ET_Damper ET_Inertia ET_Friction"},
    {0x0F, 0x50,
     "Duration SamplePeriod Gain TriggerButton TriggerRepeatInterval AxesEnable DirectionEnable "
     "Direction TypeSpecificBlockOffset BlockType SetEnvelopeReport AttackLevel AttackTime "
     "FadeLevel FadeTime SetConditionReport CP_Offset PositiveCoefficient NegativeCoefficient "
     "PositiveSaturation NegativeSaturation DeadBand DownloadForceSample IsochCustomForceEnable "
     "CustomForceDataReport CustomForceData CustomForceVendorDefinedData SetCustomForceReport "
     "CustomForceDataOffset SampleCount SetPeriodicReport Offset Magnitude Phase Period "
     "SetConstantForceReport SetRampForceReport RampStart RampEnd EffectOperationReport "
     "EffectOperation OpEffectStart OpEffectStartSolo OpEffectStop LoopCount DeviceGainReport "
     "DeviceGain PoolReport RAM_PoolSize ROM_PoolSize ROM_EffectBlockCount SimultaneousEffectsMax "
     "PoolAlignment PoolMoveReport MoveSource MoveDestination MoveLength BlockLoadReport"},
    {0x0F, 0x8B,
     "BlockLoadStatus BlockLoadSuccess BlockLoadFull BlockLoadError BlockHandle BlockFreeReport "
     "TypeSpecificBlockHandle StateReport"},
    {0x0F, 0x94,
     "EffectPlaying DeviceControlReport DeviceControl DC_EnableActuators DC_DisableActuators "
     "DC_StopAllEffects DC_DeviceReset DC_DevicePause DC_DeviceContinue"},
    {0x0F, 0x9F, "DevicePaused ActuatorsEnabled"},
    {0x0F, 0xA4,
     "SafetySwitch ActuatorOverrideSwitch ActuatorPower StartDelay ParameterBlockSize "
     "DeviceManagedPool SharedParameterBlocks CreateNewEffectReport RAM_PoolAvailable"},
    {0x14, 0x00, "AlphanumericDisplay AlphanumericDisplay"},
    {0x14, 0x20,
     "DisplayAttributesReport ASCIICharacterSet DataReadBack FontReadBack DisplayControlReport "
     "ClearDisplay DisplayEnable ScreenSaverDelay ScreenSaverEnable VerticalScroll "
     "HorizontalScroll CharacterReport DisplayData DisplayStatus StatNotReady StatReady "
     "ErrNotaloadablecharacter ErrFontdatacannotberead CursorPositionReport Row Column Rows "
     "Columns CursorPixelPositioning CursorMode CursorEnable CursorBlink FontReport FontData "
     "CharacterWidth CharacterHeight CharacterSpacingHorizontal CharacterSpacingVertical "
     "UnicodeCharacterSet"},
    {0x84, 0x00, "PowerDevice iName PresentStatus ChangedStatus UPS PowerSupply"},
    {0x84, 0x10,
     "BatterySystem BatterySystemID Battery BatteryID Charger ChargerID PowerConverter "
     "PowerConverterID OutletSystem OutletSystemID Input InputID Output OutputID Flow FlowID "
     "Outlet OutletID Gang GangID PowerSummary PowerSummaryID"},
    {0x84, 0x30,
     "Voltage Current Frequency ApparentPower ActivePower PercentLoad Temperature Humidity "
     "BadCount"},
    {0x84, 0x40,
     "ConfigVoltage ConfigCurrent ConfigFrequency ConfigApparentPower ConfigActivePower "
     "ConfigPercentLoad ConfigTemperature ConfigHumidity"},
    {0x84, 0x50,
     "SwitchOnControl SwitchOffControl ToggleControl LowVoltageTransfer HighVoltageTransfer "
     "DelayBeforeReboot DelayBeforeStartup DelayBeforeShutdown Test ModuleReset "
     "AudibleAlarmControl"},
    {0x84, 0x60,
     "Present Good InternalFailure VoltageOutOfRange FrequencyOutOfRange Overload OverCharged "
     "OverTemperature ShutdownRequested ShutdownImminent"},
    {0x84, 0x6B, "SwitchOnOff Switchable Used Boost Buck Initialized Tested AwaitingPower CommunicationLost"},
    {0x84, 0xFD, "iManufacturer iProduct iserialNumber"},
    {0x85, 0x00,
     "BatterySystem SMBBatteryMode SMBBatteryStatus SMBAlarmWarning SMBChargerMode "
     "SMBChargerStatus SMBChargerSpecInfo SMBSelectorState SMBSelectorPresets SMBSelectorInfo"},
    {0x85, 0x10,
     "OptionalMfgFunction1 OptionalMfgFunction2 OptionalMfgFunction3 OptionalMfgFunction4 "
     "OptionalMfgFunction5 ConnectionToSMBus OutputConnection ChargerConnection BatteryInsertion "
     "Usenext OKToUse BatterySupported SelectorRevision ChargingIndicator"},
    {0x85, 0x28,
     "ManufacturerAccess RemainingCapacityLimit RemainingTimeLimit AtRate CapacityMode "
     "BroadcastToCharger PrimaryBattery ChargeController"},
    {0x85, 0x40,
     "TerminateCharge TerminateDischarge BelowRemainingCapacityLimit RemainingTimeLimitExpired "
     "Charging Discharging FullyCharged FullyDischarged ConditioningFlag AtRateOK SMBErrorCode "
     "NeedReplacement"},
    {0x85, 0x60,
     "AtRateTimeToFull AtRateTimeToEmpty AverageCurrent Maxerror RelativeStateOfCharge "
     "AbsoluteStateOfCharge RemainingCapacity FullChargeCapacity RunTimeToEmpty "
     "AverageTimeToEmpty AverageTimeToFull CycleCount"},
    {0x85, 0x80,
     "BattPackModelLevel InternalChargeController PrimaryBatterySupport DesignCapacity "
     "SpecificationInfo ManufacturerDate SerialNumber iManufacturerName iDevicename "
     "iDeviceChemistry ManufacturerData Rechargable WarningCapacityLimit CapacityGranularity1 "
     "CapacityGranularity2 iOEMInformation"},
    {0x85, 0xC0, "InhibitCharge EnablePolling ResetToZero"},
    {0x85, 0xD0,
     "ACPresent BatteryPresent PowerFail AlarmInhibited ThermistorUnderRange ThermistorHot "
     "ThermistorCold ThermistorOverRange VoltageOutOfRange CurrentOutOfRange CurrentNotRegulated "
     "VoltageNotRegulated MasterMode"},
    {0x85, 0xF0, "ChargerSelectorSupport ChargerSpec Level2 Level3"},
};

constexpr int ButtonPage = 0x09, PowerPage = 0x84, BatteryPage = 0x85, ReservedUsage = 0xFFFF;

std::string_view word(std::string_view words, int number)
{
    for (; number > 0 && !words.empty(); --number)
        words.remove_prefix(std::min(words.find(' '), words.size() - 1) + 1);
    return words.substr(0, words.find(' '));
}

std::string_view nameIn(int page, int usage)
{
    for (UsageNames const& row : Names)
        if (row.page == page && usage >= row.first)
            if (const int place = usage - row.first; place <= std::ranges::count(row.names, ' '))
                return word(row.names, place);
    return {};
}

}

std::string HIDUsageName(int page, int usage)
{
    const std::string_view pageName = nameIn(page, 0);
    if (pageName.empty())
        return "Unknown:" + std::to_string(page) + (usage == 0 ? "" : ":" + std::to_string(usage));
    if (const std::string_view name = nameIn(page, usage); !name.empty())
        return std::string(name);
    if (page == ButtonPage)
        return "Button " + std::to_string(usage);
    if (usage == ReservedUsage && page != PowerPage && page != BatteryPage)
        return "Reserved";
    return std::string(pageName) + ":" + std::to_string(usage);
}
