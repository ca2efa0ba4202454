/** `npm run build`: prepares everything that `npm start` needs, and starts nothing. */
import { buildPages, installPackages } from './make.mjs'

await installPackages()
await buildPages()
