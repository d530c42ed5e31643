import type { SignInPage } from "#common/host/createSignInPage.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";

/** What the links below the pages in the browser are called. */
export function getLegalTexts(): SignInPage["legalTexts"] {
  const translate = (name: string) => RootLocalization.safeTranslate(`signIn.legal.${name}`);
  return {
    terms: translate("terms"),
    privacy: translate("privacy"),
    use: translate("use"),
    cookies: translate("cookies"),
    legal: translate("legal"),
  };
}

/** The texts of the page on which people sign in to the local services. */
export function getLocalSignInTexts() {
  const translate = (name: string) =>
    RootLocalization.safeTranslate(`signIn.page.${name}`, { name: "{{name}}", path: "{{path}}" });
  return {
    language: getPageLanguage(),
    title: translate("title"),
    message: translate("message"),
    continueAs: translate("continueAs"),
    note: translate("note"),
    damaged: translate("damaged"),
    failedTitle: RootLocalization.safeTranslate("signIn.failed.title"),
    failedMessage: RootLocalization.safeTranslate("signIn.failed.tooLate"),
    legalTexts: getLegalTexts(),
  };
}

export function getPageLanguage(): string {
  return RootLocalization.instance?.textLanguage ?? "en";
}
