/** All that a page of texts does by itself. */
import { askForConsent } from '../consent/index.ts'

askForConsent()
