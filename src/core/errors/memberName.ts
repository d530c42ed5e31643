/** The name of the first member of `enumeration` that has this value; `undefined` when there is none. */
export function memberName(enumeration: Readonly<Record<string, number>>, value: number): string | undefined {
  for (const name in enumeration) if (enumeration[name] === value) return name;
  return undefined;
}
