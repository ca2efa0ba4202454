/** `npm start`: prepares what is missing, and starts the service. */
import './build.mjs'

const { register } = await import('tsx/esm/api')
register()
await import('../backend/server/main.ts')
