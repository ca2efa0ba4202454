/** Lazy loading: opens a screen that comes over the network when it is first needed. */
import { once } from '../shared/kit/busy.ts'
import { showToast } from '../shared/toast.ts'

/** `label` names its button, for `isBusy`. */
export const openScreen = (label: string, use: () => unknown) =>
  once(label, async () => {
    try {
      await use()
    } catch (error) {
      console.error(error)
      showToast('No se ha podido abrir. Comprueba tu conexión e inténtalo de nuevo.', 'error')
    }
  })
