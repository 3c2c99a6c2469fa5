BrowserCategory["Knots", None, {
  Item["Introduction", "Knots.nb", "CopyTag" -> None],
  Item[Delimiter],
  BrowserCategory["Functions", None, {
    Item["Braid", "Knots.nb", "IndexTag" -> {"Braid", "plait"}, "MainEntry" -> True],
    Item["BraidIndex", "Knots.nb"],
    Item["Missing", "Nowhere.nb"]}]}]
