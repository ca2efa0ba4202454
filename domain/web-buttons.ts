/** The buttons with which a restaurant's own web site leads to its bookings and orders. */
import { lettersOn, mixed, white } from './colours.ts'

export const webButtons = {
  reservas: { sign: '📅', page: 'reservar', text: 'Reservar Mesa', color: '#3b82f6' },
  llevar: { sign: '🛍️', page: 'llevar', text: 'Pedir para Llevar', color: '#10b981' },
  domicilio: { sign: '🛵', page: 'domicilio', text: 'Pedir a Domicilio', color: '#8b5cf6' },
}
export type WebButton = keyof typeof webButtons

export const usualButtons = {
  text_reservas: webButtons.reservas.text,
  text_llevar: webButtons.llevar.text,
  text_domicilio: webButtons.domicilio.text,
  color_reservas: webButtons.reservas.color,
  color_llevar: webButtons.llevar.color,
  color_domicilio: webButtons.domicilio.color,
}
export type ButtonTexts = typeof usualButtons

/** Missing and blank texts are as usual. */
export const buttonsWith = (stored: Partial<ButtonTexts>): ButtonTexts => ({
  ...usualButtons,
  ...Object.fromEntries(
    Object.keys(usualButtons)
      .map(name => [name, stored[name as keyof ButtonTexts]])
      .filter(([, value]) => value?.trim()),
  ),
})

export const linkOf = (button: WebButton, site: string, restaurant: string) =>
  `${site}/${webButtons[button].page}/?local=${restaurant}`

/** As a style attribute. The colour is written with two more digits for how much shines through. */
export const buttonStyle = (color: string, isUnderPointer = false) =>
  [
    'display:inline-flex',
    'align-items:center',
    'gap:10px',
    `background:${color}bf`,
    // on a white page the colour is as light as this
    `color:${lettersOn(mixed(color, white, 0.75))}`,
    'padding:14px 28px',
    'border-radius:14px',
    'font-weight:800',
    'text-decoration:none',
    'font-family:Inter,sans-serif',
    'font-size:15px',
    `border:1px solid rgba(255,255,255,${isUnderPointer ? 0.4 : 0.25})`,
    isUnderPointer
      ? `box-shadow:0 12px 40px ${color}80,inset 0 1px 0 rgba(255,255,255,0.3)`
      : `box-shadow:0 8px 32px ${color}59,inset 0 1px 0 rgba(255,255,255,0.2)`,
    'backdrop-filter:blur(12px)',
    '-webkit-backdrop-filter:blur(12px)',
    'transition:all 0.3s ease',
    ...(isUnderPointer ? ['transform:translateY(-2px)'] : []),
  ].join(';')

const asMarkup = (text: string) => text.replace(/[&<>"]/g, letter => `&#${letter.charCodeAt(0)};`)

/** The link element that is pasted into a page. It shows the text as it was typed, whatever letters it has. */
export const elementOf = (button: WebButton, link: string, texts: ButtonTexts) =>
  `<a href="${asMarkup(link)}" style="${buttonStyle(texts[`color_${button}`])}" target="_blank">${webButtons[button].sign} ${asMarkup(texts[`text_${button}`])}</a>`
