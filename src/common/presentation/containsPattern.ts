export interface ContainsPattern {
  /** For `LIKE … ESCAPE '\'`. */
  readonly pattern: string;
  /** The text that `contains_text` has to find, too, where `LIKE` isn't enough: it knows capitals of ASCII alone. */
  readonly exactText?: string;
}

/** Says how queries find texts that contain another one, in any case. `LIKE` finds the candidates much faster. */
export function createContainsPattern(text: string): ContainsPattern {
  const wanted = text.normalize();
  const pattern = `%${wanted.replace(/[\\%_]/g, "\\$&").replace(/\P{ASCII}+/gu, "%")}%`;
  return /^\p{ASCII}*$/u.test(wanted) ? { pattern } : { pattern, exactText: wanted };
}
