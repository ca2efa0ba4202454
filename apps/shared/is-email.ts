/** Whether this can be an e-mail address; whether it is one only a mail will tell. */
export const isEmail = (typed: string) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(typed.trim())
