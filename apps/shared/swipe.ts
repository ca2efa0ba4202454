/** Swipes: how far a finger went from where it touched the screen, to the right and down, and how long it took. */
export function onSwipe(swiped: (right: number, down: number, milliseconds: number) => void) {
  let from = { x: 0, y: 0, at: 0 }
  return {
    start: {
      passive: true,
      handleEvent({ touches: [{ clientX, clientY }], timeStamp }: TouchEvent) {
        from = { x: clientX, y: clientY, at: timeStamp }
      },
    },
    end: {
      passive: true,
      handleEvent({ changedTouches: [{ clientX, clientY }], timeStamp }: TouchEvent) {
        swiped(clientX - from.x, clientY - from.y, timeStamp - from.at)
      },
    },
  }
}

/** A quick swipe to the side turns to the neighbour: 1 is the next one, -1 the one before. */
export const onTurn = (turn: (by: 1 | -1) => void) =>
  onSwipe((right, down, milliseconds) => {
    const far = Math.abs(right)
    if (milliseconds <= 500 && far >= 60 && far >= 1.5 * Math.abs(down)) turn(right > 0 ? -1 : 1)
  })
