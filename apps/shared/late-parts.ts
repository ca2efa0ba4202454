/** Tells the guest when a part of the page that was to come over the line with a tap has not come. */
import { showToast } from './toast.ts'

addEventListener('vite:preloadError', () => showToast('No hay conexión. Inténtalo de nuevo.', 'error'))
