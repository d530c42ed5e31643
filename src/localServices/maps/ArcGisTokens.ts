import { createHash, randomUUID } from "node:crypto";
import { text } from "node:stream/consumers";
import { type PublicCall, type Routes, ServiceError, sendJson } from "#localServices/createRequestListener.ts";

/** How long a token is good. */
const lifeMs = 3_600_000;

/** Who may see the secured services: anybody who signs in, or knows that the password is "secret". */
export class ArcGisTokens {
  /** The page that may use each of them; `undefined` for any. */
  private readonly tokens = new Map<string, string | undefined>();
  /** Sign-ins that have come halfway, by code. */
  private readonly codes = new Map<string, { readonly challenge: string; readonly redirectUri: string }>();

  isValid(token: string | undefined, referer = ""): boolean {
    return token !== undefined && this.tokens.has(token) && referer.startsWith(this.tokens.get(token) ?? "");
  }

  /** Below the address of a token service, which ends in "/rest". */
  createRoutes(path: string): Routes<PublicCall> {
    return {
      [`POST ${path}/generateToken`]: async ({ request }) => {
        const form = new URLSearchParams(await text(request));
        if (form.get("password") !== "secret")
          return {
            error: { code: 400, message: "Unable to generate token.", details: ["Invalid username or password."] },
          };
        const page = form.get("client") === "referer" ? form.get("referer") : undefined;
        return { token: this.createToken(page ?? undefined), expires: Date.now() + lifeMs, ssl: false };
      },
      // Nobody is asked: who comes here is signed in.
      [`GET ${path}/oauth2/authorize`]: ({ query, response }) => {
        const location = URL.parse(query.get("redirect_uri") ?? "");
        const challenge = query.get("code_challenge");
        if (!location || query.get("response_type") !== "code" || !challenge)
          throw new ServiceError(400, "invalid_request", "An address to return to and a challenge are needed");
        const code = randomUUID();
        this.codes.set(code, { challenge, redirectUri: location.href });
        location.searchParams.set("code", code);
        const state = query.get("state");
        if (state) location.searchParams.set("state", state);
        response.writeHead(302, { location: location.href }).end();
      },
      [`POST ${path}/oauth2/token`]: async ({ request, response }) => {
        const form = new URLSearchParams(await text(request));
        const code = form.get("code") ?? "";
        const challenge = createHash("sha256")
          .update(form.get("code_verifier") ?? "")
          .digest("base64url");
        const known = this.codes.get(code);
        const isKnown = known?.challenge === challenge && known.redirectUri === form.get("redirect_uri");
        this.codes.delete(code);
        if (isKnown) return { access_token: this.createToken(), expires_in: lifeMs / 1000, username: "ann" };
        sendJson(response, 400, { error: { code: 400, error: "invalid_grant", message: "The code isn't known" } });
        return undefined;
      },
    };
  }

  private createToken(page?: string): string {
    const token = randomUUID();
    this.tokens.set(token, page);
    return token;
  }
}
