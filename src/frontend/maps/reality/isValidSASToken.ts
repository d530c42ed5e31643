/** Whether a signed address, or its query alone, is still good. */
export function isValidSASToken(downloadUrl: string): boolean {
  const url = URL.parse(
    downloadUrl.startsWith("http") ? downloadUrl : `https://localhost/?${downloadUrl.replace(/^\?/, "")}`,
  );
  const expiry = Date.parse(url?.searchParams.get("se") ?? "");
  return expiry >= Math.floor(Date.now() / 1000) * 1000;
}
