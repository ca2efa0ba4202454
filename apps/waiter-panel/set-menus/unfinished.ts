/** Set menus of a table that still lack a course, and how they are resumed. */
import { nothing } from 'lit-html'

export const unfinishedMenusDialog = () => nothing

export const resumeMenuDialog = () => nothing
