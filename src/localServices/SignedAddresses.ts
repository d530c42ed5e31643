import { createHmac, timingSafeEqual } from "node:crypto";
import { type Query, ServiceError } from "./createRequestListener.ts";

/** Makes addresses that give access by themselves for a while, to whoever has them. */
export class SignedAddresses {
  private readonly secret: string;

  constructor(secret: string) {
    this.secret = secret;
  }

  /** The query that lets somebody use `path`, in the way that `permissions` says: "r" or "rw". */
  sign(path: string, permissions: "r" | "rw", seconds = 3600): string {
    const se = new Date(Date.now() + seconds * 1000).toISOString();
    return new URLSearchParams({ se, sp: permissions, sig: this.compute(path, permissions, se) }).toString();
  }

  /** Throws unless the query was made for this path and permission, and hasn't ended. */
  verify(path: string, permission: "r" | "w", query: Query): void {
    const [se = "", sp = "", sig = ""] = ["se", "sp", "sig"].map((name) => query.get(name));
    const expected = Buffer.from(this.compute(path, sp, se));
    const given = Buffer.from(sig);
    const isGenuine = given.length === expected.length && timingSafeEqual(given, expected);
    if (!isGenuine || !sp.includes(permission) || !(Date.parse(se) >= Date.now()))
      throw new ServiceError(403, "InvalidSignature", "This address gives no access, or none any more");
  }

  private compute(path: string, sp: string, se: string): string {
    return createHmac("sha256", this.secret)
      .update(JSON.stringify([path, sp, se]))
      .digest("base64url");
  }
}
