/** What a change did to a row, in SQLite's numbers. */
export const DbOpcode = { Delete: 9, Insert: 18, Update: 23 } as const;
export type DbOpcode = (typeof DbOpcode)[keyof typeof DbOpcode];
