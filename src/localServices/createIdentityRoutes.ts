import { createHmac, generateKeyPairSync, randomBytes, timingSafeEqual } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import type Provider from "oidc-provider";
import type { UnknownObject } from "oidc-provider";
import type { StateDb } from "#backend/sqlite/StateDb.ts";
import { createSignInPage, type SignInPage, signInPageHeaders } from "#common/host/createSignInPage.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { escapeHtml } from "#core/escapeHtml.ts";
import { Logger } from "#core/logging/Logger.ts";
import { logCategory, type PublicCall, type Routes, ServiceError } from "./createRequestListener.ts";
import { damagedRecords } from "./openStore.ts";
import type { TokenStore } from "./TokenStore.ts";

/** The texts of the page on which people sign in. */
export interface SignInTexts extends Pick<SignInPage, "language" | "title" | "message" | "legalTexts"> {
  /** With "{{name}}" where the user's name goes. */
  readonly continueAs: string;
  readonly note: string;
  /** Says that records were damaged, with "{{path}}" where they lie now. */
  readonly damaged: string;
  /** For a sign-in that has ended. */
  readonly failedTitle: string;
  readonly failedMessage: string;
}

export interface IdentityOptions {
  readonly db: StateDb;
  readonly tokens: TokenStore;
  /** The address of the provider. Its path is "/idp". */
  readonly issuer: string;
  /** The id of the host, which has no secret. */
  readonly clientId: string;
  /** The port of such an address may be any. */
  readonly redirectUris: readonly string[];
  readonly texts: SignInTexts;
  /** Known to the host and these services alone. */
  readonly hostKey: string;
  /** Called when somebody looks at the page: there is a moment until the click. */
  onPageShown(): void;
}

const secondsPerDay = 86_400;

/** An OpenID Connect provider for the people of this machine. They sign in with a click. */
export function createIdentityRoutes(options: IdentityOptions): Routes<PublicCall> {
  // The library takes longer to load than all else, and most requests don't need it.
  let provider: Promise<Provider> | undefined;
  const getProvider = () => {
    provider ??= createProvider(options);
    return provider;
  };
  /** Returns a handler that calls `answer` with what the host has asked for, or shows that the sign-in has ended. */
  const during =
    (answer: (call: PublicCall, asked: UnknownObject) => unknown) =>
    async (call: PublicCall): Promise<void> => {
      const asked = await findSignIn(options, await getProvider(), call.request, call.response);
      if (asked) await answer(call, asked);
      else sendFailure(call.response, options.texts);
    };
  const askForUser = ({ response, params }: PublicCall) => {
    response.writeHead(200, signInPageHeaders).end(createPage(options, params.uid), options.onPageShown);
  };
  const signIn = async ({ request, response, params }: PublicCall, asked: UnknownObject) => {
    const known = await getProvider();
    const form = await readForm(request);
    if (!isEqual(form.get("key") ?? "", getFormKey(options.db, params.uid)))
      throw new ServiceError(403, "ForeignForm", "This isn't the form of the sign-in page");
    const accountId = form.get("user") ?? "";
    if (!findClaims(options.db, accountId)) throw new ServiceError(422, "UnknownUser", "There is no such user");
    const grant = new known.Grant({ accountId, clientId: String(asked.client_id) });
    grant.addOIDCScope(String(asked.scope));
    const consent = { grantId: await grant.save() };
    // People who sign in have read the note.
    options.db.write("can't remove a note", "DELETE FROM state WHERE name=?", damagedRecords);
    await known.interactionFinished(request, response, { login: { accountId }, consent });
  };
  const forward = async ({ request, response }: PublicCall) => {
    const callback = (await getProvider()).callback();
    const { url = "/" } = request;
    // The library takes the part before its own paths from the difference of the two.
    Object.assign(request, { originalUrl: url, url: url.slice("/idp".length) || "/" });
    await callback(request, response);
  };
  return {
    "GET /idp/interaction/{uid}": during(askForUser),
    "POST /idp/interaction/{uid}": during(signIn),
    "GET /idp/*": forward,
    "POST /idp/*": forward,
  };
}

async function createProvider({
  db,
  tokens,
  texts,
  issuer,
  clientId,
  redirectUris,
}: IdentityOptions): Promise<Provider> {
  const { default: Provider } = await import("oidc-provider");
  const key = generateKeyPairSync("ec", { namedCurve: "P-256" }).privateKey.export({ format: "jwk" });
  const provider = new Provider(issuer, {
    adapter: tokens.adapter,
    clients: [
      {
        client_id: clientId,
        application_type: "native",
        token_endpoint_auth_method: "none",
        id_token_signed_response_alg: "ES256",
        grant_types: ["authorization_code", "refresh_token"],
        redirect_uris: redirectUris,
      },
    ],
    // Only the token request gives out what it signs: a new key at each start does no harm.
    jwks: { keys: [{ ...key, alg: "ES256", use: "sig", kid: "1" }] },
    cookies: { keys: [getSecret(db, "cookies")] },
    claims: {
      openid: ["sub"],
      profile: ["name", "given_name", "family_name"],
      email: ["email"],
      organization: ["organization_name"],
    },
    scopes: ["openid", "offline_access", "profile", "email", "organization"],
    extraParams: ["host_proof"],
    features: {
      devInteractions: { enabled: false },
      revocation: { enabled: true },
      rpInitiatedLogout: { enabled: false },
    },
    // How long people stay signed in, among others. In seconds.
    ttl: {
      AccessToken: 3600,
      IdToken: 3600,
      Interaction: 600,
      Session: secondsPerDay,
      Grant: 90 * secondsPerDay,
      RefreshToken: 90 * secondsPerDay,
    },
    // Two profiles may refresh with the same token.
    rotateRefreshToken: false,
    findAccount: async (_context, sub) => {
      const claims = findClaims(db, sub);
      return claims && { accountId: sub, claims: async () => ({ sub, ...claims }) };
    },
    interactions: { url: (_context, { uid }) => `/idp/interaction/${uid}` },
    // The library's own page loads fonts from a public network.
    renderError: (context) => {
      const { failedTitle: title, failedMessage: message } = texts;
      context.set(signInPageHeaders);
      context.body = createSignInPage({ ...texts, title, message, outcome: "failed" });
    },
  });
  return provider;
}

/**
 * Finds what the host has asked for. `undefined` when the sign-in has ended, belongs to another browser, or wasn't begun by
 * the host.
 */
async function findSignIn(
  { hostKey }: IdentityOptions,
  provider: Provider,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<UnknownObject | undefined> {
  const details = await provider.interactionDetails(request, response).catch((error: unknown) => {
    Logger.logInfo(logCategory, "A sign-in page was opened too late", { error: CorvaneError.getErrorMessage(error) });
  });
  if (!details) return undefined;
  // Nobody has a password here: without this, every user of the machine could sign in as this one.
  const { code_challenge: challenge, host_proof: proof } = details.params;
  const expected = createHmac("sha256", hostKey).update(String(challenge)).digest("base64url");
  if (isEqual(String(proof), expected)) return details.params;
  Logger.logWarning(logCategory, "Another program has tried to sign in");
  return undefined;
}

function sendFailure(response: ServerResponse, { failedTitle, failedMessage, ...texts }: SignInTexts): void {
  const page = createSignInPage({ ...texts, title: failedTitle, message: failedMessage, outcome: "failed" });
  response.writeHead(400, signInPageHeaders).end(page);
}

function createPage({ db, texts }: IdentityOptions, uid: string): string {
  const users = db.readRows("SELECT id,displayName FROM users ORDER BY displayName");
  const buttons = users.map(([id, name]) => {
    const label = texts.continueAs.replace("{{name}}", () => String(name));
    return `<button name="user" value="${escapeHtml(String(id))}">${escapeHtml(label)}</button>`;
  });
  const [aside] = db.readRow("SELECT value FROM state WHERE name=?", damagedRecords) ?? [];
  const damage = aside
    ? `<p role="alert">${escapeHtml(texts.damaged.replace("{{path}}", () => String(aside)))}</p>`
    : "";
  const key = `<input type="hidden" name="key" value="${getFormKey(db, uid)}">`;
  return createSignInPage({
    ...texts,
    form: `${damage}<form method="post">${key}${buttons.join("")}</form><p class="note">${escapeHtml(texts.note)}</p>`,
  });
}

/** Stands in the form of one sign-in, which it ends with. No other page can know it. */
function getFormKey(db: StateDb, uid: string): string {
  return createHmac("sha256", getSecret(db, "forms")).update(uid).digest("base64url");
}

function isEqual(given: string, expected: string): boolean {
  return given.length === expected.length && timingSafeEqual(Buffer.from(given), Buffer.from(expected));
}

async function readForm(request: IncomingMessage): Promise<URLSearchParams> {
  let text = "";
  for await (const piece of request) {
    text += piece;
    if (text.length > 10_000) throw new ServiceError(413, "TooLarge", "The form is too long");
  }
  return new URLSearchParams(text);
}

/** A random text that all processes share. */
export function getSecret(db: StateDb, name: string): string {
  return db.transact(() => {
    const known = db.readRow("SELECT value FROM state WHERE name=?", name);
    if (known) return String(known[0]);
    const value = randomBytes(32).toString("base64url");
    db.write("can't keep a secret", "INSERT INTO state(name,value) VALUES(?,?)", name, value);
    return value;
  });
}

function findClaims(db: StateDb, id: string): Record<string, string> | undefined {
  const sql = "SELECT displayName,givenName,surname,email,organizationName FROM users WHERE id=?";
  const row = db.readRow(sql, id);
  if (!row) return undefined;
  const names = ["name", "given_name", "family_name", "email", "organization_name"];
  return Object.fromEntries(names.map((name, index) => [name, String(row[index] ?? "")]));
}
