import { createHash } from "node:crypto";
import type { Adapter, AdapterConstructor, AdapterPayload } from "oidc-provider";
import type { StateDb } from "#backend/sqlite/StateDb.ts";
import type { ServiceUser } from "./createRequestListener.ts";

/** Keeps what the identity provider has given out. The file has only hashes of tokens: they give nobody access. */
export class TokenStore {
  private readonly db: StateDb;

  constructor(db: StateDb) {
    this.db = db;
    db.write("can't delete old tokens", "DELETE FROM tokens WHERE expires<?", now());
  }

  /** The user to whom an access token was given; `undefined` for one that has ended, was revoked or never given out. */
  findUser(accessToken: string): ServiceUser | undefined {
    const row = this.db.readRow(
      `SELECT users.id,users.displayName FROM tokens JOIN users ON users.id=json_extract(payload,'$.accountId')
        WHERE kind='AccessToken' AND tokens.id=? AND expires>?`,
      hash(accessToken),
      now(),
    );
    return row && { id: String(row[0]), displayName: String(row[1]) };
  }

  /** For the provider, which makes one adapter for each kind of record. */
  get adapter(): AdapterConstructor {
    const { db } = this;
    const read = (kind: string, column: "id" | "uid", value: string): AdapterPayload | undefined => {
      const sql = `SELECT payload FROM tokens WHERE kind=? AND ${column}=? AND expires>?`;
      const row = db.readRow(sql, kind, value, now());
      return row && JSON.parse(String(row[0]));
    };
    return class implements Adapter {
      private readonly kind: string;

      constructor(kind: string) {
        this.kind = kind;
      }

      async upsert(id: string, { jti: _, ...payload }: AdapterPayload, expiresIn: number): Promise<void> {
        const { grantId = null, uid = null } = payload;
        const expires = now() + expiresIn;
        const sql = "INSERT OR REPLACE INTO tokens(kind,id,payload,expires,grantId,uid) VALUES(?,?,?,?,?,?)";
        db.write("can't keep a token", sql, this.kind, hash(id), JSON.stringify(payload), expires, grantId, uid);
      }

      async find(id: string): Promise<AdapterPayload | undefined> {
        const payload = read(this.kind, "id", hash(id));
        return payload && { ...payload, jti: id };
      }

      async findByUid(uid: string): Promise<AdapterPayload | undefined> {
        return read(this.kind, "uid", uid);
      }

      /** Devices without a browser can't sign in here. */
      async findByUserCode(): Promise<undefined> {}

      async consume(id: string): Promise<void> {
        const sql = "UPDATE tokens SET payload=json_set(payload,'$.consumed',?) WHERE kind=? AND id=?";
        db.write("can't use a token up", sql, now(), this.kind, hash(id));
      }

      async destroy(id: string): Promise<void> {
        db.write("can't delete a token", "DELETE FROM tokens WHERE kind=? AND id=?", this.kind, hash(id));
      }

      async revokeByGrantId(grantId: string): Promise<void> {
        db.write("can't revoke tokens", "DELETE FROM tokens WHERE grantId=?", grantId);
      }
    };
  }
}

function hash(id: string): string {
  return createHash("sha256").update(id).digest("base64url");
}

/** In seconds, as tokens have it. */
function now(): number {
  return Math.floor(Date.now() / 1000);
}
