export const InternetConnectivityStatus = { Online: 0, Offline: 1 } as const;
export type InternetConnectivityStatus = (typeof InternetConnectivityStatus)[keyof typeof InternetConnectivityStatus];
