/** The till's short messages. */
import { showToast, type ToastKind } from '../shared/toast.ts'

/**
 * With void, callers get nothing back to wait for.
 */
export const mostrarNotificacion = (message: string, kind: ToastKind = 'info', milliseconds = 4000) =>
  void showToast(message, kind, milliseconds)
