import { fromBase64 } from "#common/ipc/binaryJson.ts";

const roles: readonly unknown[] = ["Account Admin", "SITE_ADMINISTRATOR", "Project Manager"];

/** Whether an access token has a role in which people may use every template. Not every service puts roles into its tokens. */
export function isRuvAdmin(accessToken: string): boolean {
  try {
    const payload = accessToken.split(".")[1].replaceAll("-", "+").replaceAll("_", "/");
    const { role } = JSON.parse(new TextDecoder().decode(fromBase64(payload)));
    return [role].flat().some((name) => roles.includes(name));
  } catch {
    return false;
  }
}
