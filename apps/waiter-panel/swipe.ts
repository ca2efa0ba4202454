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
