import { findPackageJSON } from "node:module";
import { dirname } from "node:path";

/** The folder of the product's own files, the same whether it runs from its sources or bundled. */
export function getProductFolder(): string {
  return dirname(findPackageJSON(import.meta.url) ?? "");
}
