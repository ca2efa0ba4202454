import { showToast } from '../../../shared/toast.ts'

/** Opens the dialog in which a photographed menu becomes dishes. */
export const _openScanMenuModal = () => showToast('Todavía no.', 'info')
