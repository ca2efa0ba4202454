/** Does what it is asked for, one thing after the other. It is plain JavaScript, as a thread starts without the loader. */
import { parentPort } from 'node:worker_threads'
import { register } from 'tsx/esm/api'

register()
const works = await import('./works.ts')

parentPort.on('message', async ({ name, given }) => {
  try {
    parentPort.postMessage({ answer: await works[name](...given) })
  } catch (error) {
    const { status, code, message } = error
    // whoever asked is to hear of a refusal; anything else is a fault of ours, which ends the thread
    if (!status) throw error
    parentPort.postMessage({ refusal: { status, code, message } })
  }
})
