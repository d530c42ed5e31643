/** An identifier as SQL writes it: schemas may name things by SQL's own words. */
export function quote(name: string): string {
  return `"${name.replaceAll('"', '""')}"`;
}
