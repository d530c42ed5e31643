import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { PageServer, RequestHandler } from "#shell/PageServer.ts";
import { serveFolder } from "#shell/serveFolder.ts";

/** Adds call stacks to the web engine's reports about pages that hang. */
const jsCallStackDocumentPolicy = "include-js-call-stacks-in-crash-reports";

/** Serves the files of the page's folder, every document among them transformed each time it is loaded. */
export function registerPageProtocol(
  server: PageServer,
  webResourceDir: string,
  transformIndexHtml: (html: string) => string,
): void {
  server.handle("/", transformDocuments(serveFolder(webResourceDir), transformIndexHtml));
}

/** Like `registerPageProtocol`, for a page that a development server makes from its sources. */
export function registerHttpProtocol(
  server: PageServer,
  devServerUrl: string,
  transformIndexHtml: (html: string) => string,
): void {
  const forward: RequestHandler = async ({ url, headers, method }) => {
    const { pathname, search } = new URL(url);
    try {
      const response = await fetch(new URL(pathname + search, devServerUrl), {
        method,
        headers: { Accept: headers.get("Accept") ?? "*/*" },
      });
      // The body has been decoded on its way.
      const kept = [...response.headers].filter(
        ([name]) => !/^(content-(encoding|length)|connection|keep-alive|transfer-encoding)$/.test(name),
      );
      return new Response(response.body, { status: response.status, headers: kept });
    } catch (error) {
      const details = { error: CorvaneError.getErrorMessage(error) };
      Logger.logWarning(LogCategory.Root, `Failed to GET '${url}'`, details);
      return new Response(null, { status: 404 });
    }
  };
  server.handle("/", transformDocuments(forward, transformIndexHtml));
}

function transformDocuments(handler: RequestHandler, transformIndexHtml: (html: string) => string): RequestHandler {
  return async (request) => {
    const response = await handler(request);
    const { status, statusText } = response;
    if (!response.ok && request.headers.get("Sec-Fetch-Dest") === "document")
      Logger.logWarning(LogCategory.Root, `Failed to GET '${request.url}': ${status} - ${statusText}`);
    if (!response.ok || !response.headers.get("Content-Type")?.startsWith("text/html")) return response;
    const headers = new Headers(response.headers);
    headers.set("Document-Policy", jsCallStackDocumentPolicy);
    return new Response(transformIndexHtml(await response.text()), { status, statusText, headers });
  };
}
