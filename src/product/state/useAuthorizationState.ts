import { create } from "zustand";

/** The signed-in user's access token, with its type in front; "" while there is none. */
export const useAuthorizationState = create<{ readonly accessToken: string }>(() => ({ accessToken: "" }));
