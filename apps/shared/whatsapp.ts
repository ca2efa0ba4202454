/** A conversation on WhatsApp with this phone, with the text ready to be sent. */
export const whatsApp = (phone: string, text = '') =>
  `https://wa.me/${phone.replace(/\D/g, '')}${text && `?text=${encodeURIComponent(text)}`}`
