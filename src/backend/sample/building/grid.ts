// The grid that all parts of the building stand on. All lengths are in metres.

/** Along the south front. */
export const bay = 7.5;
export const baysLong = 5;
/** From south to north. */
export const depth = 6;
export const baysWide = 3;

export const storeys = 4;
export const storeyHeight = 3.6;
export const slabThickness = 0.3;
export const clearHeight = storeyHeight - slabThickness;
export const columnWidth = 0.4;

/** The ground floor's height over the ground, whose height is 0. */
export const plinth = 0.7;
export const floorOf = (storey: number) => plinth + storey * storeyHeight;
export const roofHeight = floorOf(storeys);

/** The south-west corner is still open: there the roof is missing, and the front of the upper storeys. */
export const openBaysLong = 2;
export const openBaysWide = 2;
