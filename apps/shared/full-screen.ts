/** Lets the page fill the whole screen of the device, and gives it back. */
export async function toggleFullScreen() {
  try {
    await (document.fullscreenElement
      ? document.exitFullscreen()
      : document.documentElement.requestFullscreen())
  } catch (refusal) {
    const { message, name } = refusal as Error
    console.error(`Error attempting to enable full-screen mode: ${message} (${name})`)
  }
}
