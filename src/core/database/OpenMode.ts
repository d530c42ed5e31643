/** How a database file is opened. */
export const OpenMode = { Readonly: 1, ReadWrite: 2 } as const;
export type OpenMode = (typeof OpenMode)[keyof typeof OpenMode];
