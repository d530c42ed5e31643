/** How a file is asked for. */
export interface TransformedRequest {
  readonly url: string;
  readonly headers?: Readonly<Record<string, string>>;
}

/**
 * Gets the address of a file and what the map wants of it, such as "Tile" or "Image". Returns how to ask for it, for example
 * with a token; nothing to ask as usual.
 */
export type RequestTransformer = (url: string, resourceType: string) => TransformedRequest | undefined;

/** Lets the owner of a map transform what goes to servers, and nothing that the page has already. */
export function transformRequest(
  transformer: RequestTransformer | undefined,
  url: string,
  resourceType = "Unknown",
): TransformedRequest | undefined {
  return /^https?:/i.test(url) ? transformer?.(url, resourceType) : undefined;
}
