import { notThereYet } from '../../shared/not-there-yet.ts'

/** The card in which the restaurant chooses the languages of its menu. */
export const languagesCard = () => notThereYet('«Idiomas de la carta»')
