import { once } from "node:events";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { createTestServer } from "#testing/createTestServer.ts";

/** An identity provider that signs everybody in at once, and takes each refresh token only once, as many do. */
export class RotatingProvider {
  issuer = "";
  /** Whom it signs in next. */
  user = "ann";
  /** How long access tokens are good, in seconds. */
  lifetime = 3600;
  /** How far its clock is ahead, in seconds. */
  clockOffset = 0;
  /** Keeps refresh tokens when they are used: no new ones are given out. */
  keepsRefreshToken = false;
  /** Breaks the connection of the next question who somebody is. */
  failsToNameUser = false;
  /** Gives out no tokens for now. */
  isBusy = false;
  readonly revoked: string[] = [];
  private readonly refreshTokens = new Map<string, string>();
  private count = 0;
  private readonly server = createTestServer((request, response) => void this.answer(request, response));

  async start(): Promise<void> {
    await once(this.server.listen(Number(URL.parse(this.issuer)?.port ?? 0), "127.0.0.1"), "listening");
    this.issuer = `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  /** Nobody can reach it until it is started again. */
  async stop(): Promise<void> {
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  /** Ends all sign-ins. */
  forgetAll(): void {
    this.refreshTokens.clear();
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = new URL(request.url ?? "/", this.issuer);
    const form = new URLSearchParams(await text(request));
    const send = (status: number, body: object) =>
      response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(body));
    switch (url.pathname) {
      case "/.well-known/openid-configuration": {
        const names = ["authorization", "token", "revocation", "userinfo"];
        const endpoints = names.map((name) => [`${name}_endpoint`, `${this.issuer}/${name}`]);
        send(200, { issuer: this.issuer, ...Object.fromEntries(endpoints) });
        return;
      }
      case "/authorization": {
        const back = new URL(url.searchParams.get("redirect_uri") ?? "");
        back.searchParams.set("code", this.user);
        back.searchParams.set("state", url.searchParams.get("state") ?? "");
        response.writeHead(302, { location: back.href }).end();
        return;
      }
      case "/token":
        this.giveTokens(form, send);
        return;
      case "/revocation":
        this.revoked.push(form.get("token") ?? "");
        response.writeHead(200).end();
        return;
      default:
        if (this.failsToNameUser) {
          this.failsToNameUser = false;
          request.socket.destroy();
          return;
        }
        send(200, { sub: /Bearer (\w+)-/.exec(request.headers.authorization ?? "")?.[1], name: "Somebody" });
    }
  }

  private giveTokens(form: URLSearchParams, send: (status: number, body: object) => void): void {
    if (this.isBusy) {
      send(503, { error: "temporarily_unavailable" });
      return;
    }
    const used = form.get("refresh_token") ?? "";
    const user = form.get("code") ?? this.refreshTokens.get(used);
    if (!user) {
      send(400, { error: "invalid_grant" });
      return;
    }
    const now = Math.floor(Date.now() / 1000) + this.clockOffset;
    const claims = { iss: this.issuer, aud: "lumaro", sub: user, iat: now, exp: now + 600 };
    const tokens = {
      access_token: `${user}-${++this.count}`,
      token_type: "bearer",
      expires_in: this.lifetime,
      // It comes from the provider itself, so nobody checks the signature.
      id_token: [{ alg: "RS256" }, claims, "signature"].map(encode).join("."),
    };
    if (used && this.keepsRefreshToken) {
      send(200, tokens);
      return;
    }
    this.refreshTokens.delete(used);
    const refreshToken = `refresh-${this.count}`;
    this.refreshTokens.set(refreshToken, user);
    send(200, { ...tokens, refresh_token: refreshToken });
  }
}

function encode(part: unknown): string {
  return Buffer.from(JSON.stringify(part)).toString("base64url");
}
