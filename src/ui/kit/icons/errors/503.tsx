/*
 * Draws 503 on the error sheet; loadErrorPicture imports the default export.
 */
import { createErrorPicture, StatusNumber } from "./createErrorPicture.tsx";

export const Svg503 = createErrorPicture(<StatusNumber>503</StatusNumber>);
export default Svg503;
