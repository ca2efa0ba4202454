/**
 * The restaurant's club: its members sign in, see their points, and take prizes into the cart. Guests can order without it, so
 * it is loaded lazily, when it is first needed.
 */
import type { User } from '../../shared/backend/kept-sign-in.ts'

export const openClubSheet = async () => (await import('./sheet.ts')).openSheet()

/**
 * Takes the member's card, and what it knows of name and address, for whoever is signed in. An address that the member has
 * saved is confirmed: the menu opens at once.
 */
export const _afterAuthLoadCliente = async (user: User) => (await import('./card.ts')).claimCard(user)
