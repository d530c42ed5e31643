import { vi } from "vitest";
import type { HostUnderTest } from "./HostUnderTest.ts";

/** Signs the user of this machine in to a running host. Returns the text of the page that confirms it. */
export async function signInAsLocalUser(host: HostUnderTest): Promise<string> {
  const signingIn = host.callRoot("signIn");
  const answer = await continueAsLocalUser(host);
  await signingIn;
  return answer;
}

/** Goes on in the browser where the host has begun to sign in. Returns the last page. */
export async function continueAsLocalUser(host: HostUnderTest): Promise<string> {
  const browser = new PersonalBrowser();
  await browser.open(String(await vi.waitUntil(() => host.callRoot("getSignInAddress"))));
  await browser.click("Continue as Local User");
  return browser.html;
}

/** The browser in which a person signs in: it follows redirects, keeps cookies and fills in forms. It runs no scripts. */
export class PersonalBrowser {
  /** Keyed by host, since cookies don't tell ports apart. */
  private readonly cookies = new Map<string, Map<string, string>>();
  /** Where it has come to. */
  url = "";
  html = "";

  async open(address: string, init: RequestInit = {}): Promise<number> {
    const { hostname } = new URL(address);
    const jar = this.cookies.get(hostname) ?? new Map<string, string>();
    this.cookies.set(hostname, jar);
    const cookie = Array.from(jar, ([name, value]) => `${name}=${value}`).join("; ");
    const response = await fetch(address, { ...init, headers: { ...init.headers, cookie }, redirect: "manual" });
    for (const text of response.headers.getSetCookie()) {
      const [, name, value] = /^([^=]+)=([^;]*)/.exec(text) ?? [];
      jar.set(name, value);
    }
    const location = response.headers.get("location");
    this.url = address;
    this.html = await response.text();
    return location ? this.open(new URL(location, address).href) : response.status;
  }

  /** Clicks the button with this text in the page's form. */
  async click(label: string): Promise<number> {
    const [, name, value] = new RegExp(`<button name="(\\w+)" value="([^"]*)">${label}<`).exec(this.html) ?? [];
    if (!name) throw new Error(`${this.url} has no button "${label}": ${this.html}`);
    const hidden = this.html.matchAll(/<input type="hidden" name="(\w+)" value="([^"]*)">/g);
    const fields = new URLSearchParams({ [name]: value });
    for (const [, field, text] of hidden) fields.set(field, text);
    return this.open(this.url, { method: "POST", body: fields, headers: { origin: new URL(this.url).origin } });
  }
}
