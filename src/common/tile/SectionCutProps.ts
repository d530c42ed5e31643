import type { ClipVectorProps } from "#geometry/clip/ClipProps.ts";

/** Cuts a model open: a clip, which may ask for faces that can be told apart from the others; see `cutFaceFlag`. */
export type SectionCutProps = ClipVectorProps | { readonly clip: ClipVectorProps; readonly marksFaces: true };
