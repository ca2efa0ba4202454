/** The set-menu builder: one slide a course. */
import { nothing } from 'lit-html'

export const menuBuilder = () => nothing
