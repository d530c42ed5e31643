/** Gives the text of a localization key. The options fill its placeholders; `lng` asks for a language. */
export type Translate = (key: string, options?: Readonly<Record<string, unknown>>) => string;
