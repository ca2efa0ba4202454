/** Lets the page fill the whole screen of the device, and gives it back. */
import { showToast } from './toast.ts'

export async function toggleFullScreen() {
  // no iPhone does
  if (!document.documentElement.requestFullscreen)
    return showToast('Este dispositivo no muestra páginas a pantalla completa.', 'info')
  try {
    await (document.fullscreenElement
      ? document.exitFullscreen()
      : document.documentElement.requestFullscreen())
  } catch (refusal) {
    const { message, name } = refusal as Error
    console.error(`Error attempting to enable full-screen mode: ${message} (${name})`)
  }
}
