/** Stands at the beginning of the text of values that differ. */
export const MERGED_VALUE = "≠";
