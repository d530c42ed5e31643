/*
 * Importing this is enough to have markup cleaned from then on.
 */
import { initializeTrustedTypes } from "./trustedTypes.ts";

initializeTrustedTypes();
