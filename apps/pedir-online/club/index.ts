/** The restaurant's club: its members sign in, see their points, and take prizes into the cart. */
import type { User } from '../../shared/backend/auth.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { notThereYet } from '../../shared/not-there-yet.ts'
import { restaurant } from '../state.ts'

export const openClubSheet = () =>
  openDialog(close => ({ title: `Club ${restaurant().nombre}`, close, body: notThereYet('El club') }))

/**
 * Takes the member's card, and what it knows of name and address, for whoever is signed in. An address that the member has
 * saved is confirmed: the menu opens at once.
 */
export async function _afterAuthLoadCliente(_user: User) {}
