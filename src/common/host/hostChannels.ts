/** The path of the page's web socket to the backend. The root hands the connection on. */
export const backendSocketPath = "/-backend";

/** The backend's application interface for the page, on that socket. */
export const backendChannel = "daxel-lumaro/backend";

/** Calls of the root's methods, by the page and by the backend. */
export const rootChannel = "root";

/** Sends the page the new user record after a sign-in or sign-out. */
export const userChangedChannel = "userChanged";

/** Brings the page errors that nothing in the backend has caught. */
export const unhandledBackendErrorChannel = "unhandledBackendError";
