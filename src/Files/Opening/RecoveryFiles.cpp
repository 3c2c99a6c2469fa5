#include "Files/Opening/RecoveryFiles.h"

#include "Files/FileText.h"
#include "Foundation/System/Threads.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <new>
#include <set>

namespace {

namespace fs = std::filesystem;

using Clock = std::chrono::steady_clock;

// With another one nobody understands the file.
constexpr std::string_view Version = "kept notebook 4";
constexpr std::string_view TextEnding = ".text";

// Numbers and names, each ended by a zero.
class FieldWriter
{
public:
    explicit FieldWriter(std::string& text) : text(text) {}
    void add(std::string_view value) { text.append(value) += '\0'; }
    void add(std::integral auto value) { add(std::string_view(std::to_string(value))); }

private:
    std::string& text;
};

class FieldReader
{
public:
    explicit FieldReader(std::string_view text) : rest(text) {}

    bool isAtEnd() const { return rest.empty(); }
    std::string_view take()
    {
        const std::size_t end = rest.find('\0');
        hasFailed |= end == rest.npos;
        return hasFailed ? std::string_view() : takeBytes(end + 1).substr(0, end);
    }
    std::string_view takeBytes(std::size_t length)
    {
        hasFailed |= length > rest.size();
        const std::string_view bytes = rest.substr(0, length);
        rest.remove_prefix(bytes.size());
        return bytes;
    }
    void read(std::string& value) { value = take(); }
    template <class Number>
    requires std::integral<Number> || std::is_enum_v<Number>
    void read(Number& value)
    {
        const std::string_view field = take();
        long long number = 0;
        hasFailed |= std::from_chars(field.data(), field.data() + field.size(), number).ec != std::errc();
        value = Number(number);
    }

    bool hasFailed = false;

private:
    std::string_view rest;
};

template <class Facts, class Visit>
void forEachFact(Facts& facts, Visit visit)
{
    visit(facts.filePath), visit(facts.name), visit(facts.originFile), visit(facts.kind);
    visit(facts.isForeign), visit(facts.needsNewName);
    visit(facts.stamp.device), visit(facts.stamp.file), visit(facts.stamp.size), visit(facts.stamp.modified);
    visit(facts.digest), visit(facts.encodingScheme), visit(facts.lineEnd);
    visit(facts.draft), visit(facts.draftVariable);
    visit(facts.draftCell), visit(facts.draftField), visit(facts.draftAlike);
}

// Where a text stands.
struct TextPlace
{
    int file = 0;
    std::size_t offset = 0;
};

// Stretches of texts that have a file; the number 0 stands before what follows itself.
class PieceWriter
{
public:
    explicit PieceWriter(std::string& text) : fields(text), text(text) {}

    void addWords(std::string_view words) { literal += words; }
    void add(SharedText const& range, TextPlace const& at)
    {
        std::string const& whole = *range.whole;
        const auto start = std::size_t(range.text.data() - whole.data());
        // What stands between two cells mostly stands there in the file, too.
        const bool goesOn = &whole == last && end + literal.size() == start &&
                            whole.compare(end, literal.size(), literal) == 0;
        if (!goesOn) {
            finish();
            last = &whole;
            place = at;
            first = start;
        }
        literal.clear();
        end = start + range.text.size();
    }
    void finish()
    {
        if (std::exchange(last, nullptr)) {
            fields.add(place.file);
            fields.add(place.offset + first);
            fields.add(end - first);
        }
        if (literal.empty())
            return;
        fields.add(0);
        fields.add(literal.size());
        text += literal;
        literal.clear();
    }

private:
    FieldWriter fields;
    std::string& text;
    std::string literal;
    std::string const* last = nullptr;
    TextPlace place;
    std::size_t first = 0, end = 0;
};

}

struct RecoveryFiles::Writer : std::enable_shared_from_this<Writer>
{
    Writer(fs::path folder, Clock::duration patience) : folder(std::move(folder)), patience(patience) {}

    void post(int notebook, std::function<void()> job)
    {
        std::unique_lock lock(access);
        waiting[notebook] = std::move(job);
        if (std::exchange(isRunning, true))
            return;
        begun = Clock::now();
        lock.unlock();
        StartThread([self = shared_from_this()] { self->run(); });
    }
    bool finish(double seconds)
    {
        std::unique_lock lock(access);
        return hasFinished.wait_for(lock, std::chrono::duration<double>(seconds),
                                    [this] { return !isRunning; });
    }
    int errorOf(int notebook)
    {
        const std::lock_guard lock(access);
        if (isRunning && Clock::now() - begun > patience)
            return ETIMEDOUT;
        const auto found = errors.find(notebook);
        return found == errors.end() ? 0 : found->second;
    }

    void write(int notebook, RecoveryFacts facts, SharedText const& inFile, ReferringText const& text)
    {
        if (inFile.whole && facts.digest == 0)
            facts.digest = digestOf(notebook, inFile);
        placeTexts(text);
        std::string written;
        FieldWriter fields(written);
        fields.add(Version);
        forEachFact(facts, [&](auto const& fact) {
            if constexpr (std::is_enum_v<std::decay_t<decltype(fact)>>)
                fields.add(int(fact));
            else
                fields.add(fact);
        });
        PieceWriter pieces(written);
        std::set<int> used;
        std::size_t place = 0;
        for (auto const& [at, shared] : text.ranges) {
            pieces.addWords(std::string_view(text.characters).substr(place, at - place));
            place = at;
            const auto known = places.find(shared.whole);
            if (known == places.end()) {
                pieces.addWords(shared.text);
                continue;
            }
            used.insert(known->second.file);
            pieces.add(shared, known->second);
        }
        pieces.addWords(std::string_view(text.characters).substr(place));
        pieces.finish();
        const int error = ReplaceFileText(pathOf(notebook, Ending), written, false).error;
        setError(notebook, error);
        if (!error)
            use(notebook, std::move(used));
    }
    void remove(int notebook)
    {
        std::error_code none;
        fs::remove(pathOf(notebook, Ending), none);
        use(notebook, {});
        digests.erase(notebook);
        setError(notebook, 0);
    }

private:
    void run()
    {
        std::unique_lock lock(access);
        while (!waiting.empty()) {
            const auto job = waiting.extract(waiting.begin());
            lock.unlock();
            try {
                job.mapped()();
            } catch (std::bad_alloc const&) {
                setError(job.key(), ENOMEM);
            }
            lock.lock();
            begun = Clock::now();
        }
        isRunning = false;
        hasFinished.notify_all();
    }
    void setError(int notebook, int error)
    {
        const std::lock_guard lock(access);
        errors[notebook] = error;
    }
    std::string pathOf(int number, std::string_view ending) const
    {
        return (folder / (std::to_string(number) + std::string(ending))).string();
    }
    std::uint32_t digestOf(int notebook, SharedText const& inFile)
    {
        auto& [whole, digest] = digests[notebook];
        if (whole != inFile.whole)
            digest = DigestOfBytes(inFile.text);
        whole = inFile.whole;
        return digest;
    }
    // Those that have none yet get a file together, as soon as they are worth one.
    void placeTexts(ReferringText const& text)
    {
        constexpr std::size_t smallestFile = 1 << 16;
        std::map<std::shared_ptr<std::string const>, std::size_t> lengths;
        for (ReferringText::Range const& range : text.ranges)
            if (!places.contains(range.shared.whole))
                lengths[range.shared.whole] += range.shared.text.size();
        std::erase_if(lengths, [](auto const& entry) {
            constexpr std::size_t leastPart = 4;
            return entry.second < entry.first->size() / leastPart;
        });
        std::string several;
        for (auto const& [whole, length] : lengths)
            if (lengths.size() > 1)
                several += *whole;
        const std::string_view together = lengths.size() == 1 ? *lengths.begin()->first : several;
        if (together.size() < smallestFile ||
            ReplaceFileText(pathOf(lastFile + 1, TextEnding), together, false).error)
            return;
        ++lastFile;
        std::size_t offset = 0;
        for (auto const& [whole, length] : lengths) {
            places[whole] = {lastFile, offset};
            offset += whole->size();
        }
    }
    void use(int notebook, std::set<int> files)
    {
        std::set<int> before = std::exchange(uses[notebook], std::move(files));
        for (auto const& [user, used] : uses)
            std::erase_if(before, [&](int file) { return used.contains(file); });
        std::erase_if(places, [&](auto const& place) { return before.contains(place.second.file); });
        std::error_code none;
        for (const int file : before)
            fs::remove(pathOf(file, TextEnding), none);
    }

    fs::path const folder;
    Clock::duration const patience;
    std::mutex access;
    std::condition_variable hasFinished;
    std::map<int, std::function<void()>> waiting;
    std::map<int, int> errors; // by the notebooks' numbers
    bool isRunning = false;
    Clock::time_point begun; // the job that runs
    // For the thread alone.
    std::map<int, std::pair<std::shared_ptr<std::string const>, std::uint32_t>> digests;
    std::map<std::shared_ptr<std::string const>, TextPlace> places;
    std::map<int, std::set<int>> uses; // which files each notebook needs
    int lastFile = 0;
};

RecoveryFiles::RecoveryFiles(fs::path folder, std::chrono::milliseconds patience)
    : writer(std::make_shared<Writer>(std::move(folder), patience))
{}

void RecoveryFiles::write(int notebook, RecoveryFacts facts, SharedText inFile, ReferringText text)
{
    writer->post(notebook,
                 [writer = writer.get(), notebook, facts = std::move(facts), inFile = std::move(inFile),
                  text = std::move(text)] { writer->write(notebook, facts, inFile, text); });
}

void RecoveryFiles::remove(int notebook)
{
    writer->post(notebook, [writer = writer.get(), notebook] { writer->remove(notebook); });
}

bool RecoveryFiles::finish(double seconds)
{
    return writer->finish(seconds);
}

int RecoveryFiles::errorOf(int notebook) const
{
    return writer->errorOf(notebook);
}

std::optional<RecoveredNotebook> ReadRecoveryFile(fs::path const& path)
{
    const FileText file = ReadFileText(path.string());
    FieldReader fields(file.text);
    if (fields.take() != Version)
        return std::nullopt;
    RecoveredNotebook kept;
    forEachFact(kept.facts, [&](auto& fact) { fields.read(fact); });
    if (fields.hasFailed)
        return std::nullopt;
    std::map<int, std::string> texts;
    while (!fields.isAtEnd() && !fields.hasFailed) {
        int number = 0;
        std::size_t start = 0, length = 0;
        fields.read(number);
        if (number != 0)
            fields.read(start);
        fields.read(length);
        if (fields.hasFailed)
            break;
        if (number == 0) {
            kept.text += fields.takeBytes(length);
            continue;
        }
        const auto [text, isNew] = texts.try_emplace(number);
        if (isNew)
            text->second =
                ReadFileText(
                    (path.parent_path() / (std::to_string(number) + std::string(TextEnding))).string())
                    .text;
        const std::string_view piece =
            std::string_view(text->second).substr(std::min(start, text->second.size()), length);
        kept.text += piece;
        kept.isWhole &= piece.size() == length;
    }
    const bool hasLostBlock = kept.text.find('\0') != std::string::npos; // zeros, as a power cut leaves
    kept.isWhole &= !fields.hasFailed && !hasLostBlock;
    return kept;
}
