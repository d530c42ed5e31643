/** The label of a schema's item or property. A name that stands in for a missing one is split into words. */
export function labelOf({ name, label }: { readonly name: string; readonly label: string }): string {
  return label === name ? name.replace(/(?<=[a-z\d])(?=[A-Z])/g, " ") : label;
}
