/** E-mails to the members of the club. */
import { notThereYet } from '../../../shared/not-there-yet.ts'
import type { View } from '../../views.ts'

export const campaigns: View = {
  open() {},
  draw: () => notThereYet('El envío de campañas'),
}
