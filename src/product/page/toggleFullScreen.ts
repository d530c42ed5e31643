/** What fills the screen: the page without the frame of its window. */
export const homeElementId = "LUMARO_HOME";

/** Makes the page fill the screen, or ends that. The browser says how to leave it by the keyboard. */
export async function toggleFullScreen(): Promise<void> {
  const home = document.getElementById(homeElementId);
  if (document.fullscreenElement === home) await document.exitFullscreen();
  else await home?.requestFullscreen();
}
