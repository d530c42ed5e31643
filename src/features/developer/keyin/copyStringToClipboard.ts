/** Puts a text on the clipboard. Rejects when the browser refuses it. */
export async function copyStringToClipboard(text: string): Promise<void> {
  await navigator.clipboard.writeText(text);
}
