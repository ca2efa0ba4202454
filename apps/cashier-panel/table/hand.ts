/** A finger on the panel: what it is about to tap must not move away under it. */

let lifted: Promise<void> | undefined
let lift = () => {}

/** The panel tells when it is touched. A hand that rests on the screen holds nothing up for long. */
export function handDown() {
  lift()
  lifted = new Promise(resolve => {
    const limit = setTimeout(() => lift(), 1500)
    lift = () => {
      clearTimeout(limit)
      lifted = undefined
      resolve()
    }
  })
}

// the tap itself comes right after the finger has gone
const release = () => void setTimeout(lift)
addEventListener('pointerup', release)
addEventListener('pointercancel', release)

export const handLifted = async () => lifted
