/** How a visit ends: the bill was paid, or the restaurant cancelled the order. */

export function followClosing() {}

export const paidScreen = () => ''

export const cancelledScreen = () => ''
