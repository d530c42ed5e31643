/** Stands at the beginning of the text of a value that varies between the selected elements. */
export const MERGED_VALUE = "≠";
