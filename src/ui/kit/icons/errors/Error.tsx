import { createErrorPicture } from "./createErrorPicture.tsx";

/** Stands where something failed and no other picture fits. */
export const SvgError = createErrorPicture(<path d="m100 48 30 52H70Zm0 18v14m0 9v.1" />);
