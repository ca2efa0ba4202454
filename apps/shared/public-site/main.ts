/** The script of a page that holds only text. */
import { askForConsent } from '../consent/index.ts'

askForConsent()
