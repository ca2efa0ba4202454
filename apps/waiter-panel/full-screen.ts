/** Lets the page fill the whole screen of the device. */
export async function toggleFullScreen() {
  try {
    await (document.fullscreenElement
      ? document.exitFullscreen()
      : document.documentElement.requestFullscreen())
  } catch (refusal) {
    console.warn('Pantalla completa:', refusal)
  }
}
