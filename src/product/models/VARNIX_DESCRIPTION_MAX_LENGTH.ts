/** The longest description of a model, in characters. The hub refuses longer ones. */
export const VARNIX_DESCRIPTION_MAX_LENGTH = 255;
