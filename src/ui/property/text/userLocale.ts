/** Returns the language of the page; `undefined` leaves it to the browser. */
export function getUserLocale(): string | undefined {
  return globalThis.document?.documentElement.lang || undefined;
}

/** Keeps what is made for the user's language: formats and collators cost far more to make than to use. */
export function keepForLocale<T>(create: (locale: string | undefined) => T): () => T {
  let kept: { readonly locale: string | undefined; readonly value: T } | undefined;
  return () => {
    const locale = getUserLocale();
    if (!kept || kept.locale !== locale) kept = { locale, value: create(locale) };
    return kept.value;
  };
}

/** Whether people of the user's language write 2 PM rather than 14 o'clock. */
export const writesHalfDays = keepForLocale(
  (locale) => new Intl.DateTimeFormat(locale, { hour: "numeric" }).resolvedOptions().hour12 === true,
);
