import { showToast } from '../../../shared/toast.ts'

/** Opens a product of the loaded menu in its form. */
export const editProduct = async (_id: string) => {
  showToast('Todavía no.', 'info')
}
