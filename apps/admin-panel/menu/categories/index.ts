import { showToast } from '../../../shared/toast.ts'

/** Opens the dialog in which the restaurant's categories are kept. */
export const openCategories = () => showToast('Todavía no.', 'info')
