/** The names by which properties ask for the editors of measured and of plain numbers. */
export const PresentationEditorNames = { Numeric: "presentation-numeric", Quantity: "presentation-quantity" } as const;
