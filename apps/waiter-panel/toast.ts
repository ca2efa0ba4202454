/** The handset's short message, above everything else. */
import { showToast } from '../shared/toast.ts'

export const waiterToast = (message: string, milliseconds = 2000) =>
  void showToast(message, 'note', milliseconds)
