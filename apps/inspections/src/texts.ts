import { host } from "@lumaro/host";

/** Returns a text of the app in the user's language. The texts are there before the app's first line runs. */
export const text = await host.loadTexts("Inspections");
