/*
 * Draws 404 on the error sheet; loadErrorPicture imports the default export.
 */
import { createErrorPicture, StatusNumber } from "./createErrorPicture.tsx";

export const Svg404 = createErrorPicture(<StatusNumber>404</StatusNumber>);
export default Svg404;
