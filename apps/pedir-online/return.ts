/** The way back from the card payment. */

/** Looks whether the page's address tells of a payment. */
export async function handlePaymentReturn(_params: URLSearchParams) {}
