/** Gifts by hand: a manager gives to a member, or takes away. The backend adds it to what the member has by then, once. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { choice, newForm, numberIn, openForm, text } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { page } from '../state.ts'
import type { Member } from './members.ts'

/** In the order of the card. */
export const gifts = {
  'add-points': ['💎', 'Añadir Puntos'],
  'add-cashback': ['💰', 'Añadir Cashback'],
  'gift-menu': ['🎁', 'Regalar Menu'],
  'remove-points': ['🗑️', 'Quitar Puntos'],
}
/**
 * Taken from the keys above, so a new gift there also demands an entry in `amounts`, unless it is
 * left out by name as `gift-menu` is.
 */
export type Gift = keyof typeof gifts

/**
 * What sets one gift of an amount apart from another; `giveAmount` does the rest for all of them.
 */
interface Amount {
  /**
   * A function, because the currency symbol is to be looked up when the form is opened, not when
   * the module loads.
   */
  placeholder: () => string
  /** A part of a point is none. */
  whole: boolean
  /**
   * Turns the checked, positive amount into the parameters of the backend call. Just one of the
   * two is set, and the sign is decided here.
   */
  change: (amount: number) => { p_puntos?: number; p_cashback?: number }
}

const amounts: Record<Exclude<Gift, 'gift-menu'>, Amount> = {
  'add-points': {
    placeholder: () => 'Cantidad de puntos',
    whole: true,
    change: p_puntos => ({ p_puntos }),
  },
  'add-cashback': {
    placeholder: () => `Cantidad en ${currency().symbol}`,
    whole: false,
    change: p_cashback => ({ p_cashback }),
  },
  'remove-points': {
    placeholder: () => 'Cantidad de puntos a quitar',
    whole: true,
    // Taking away is giving a negative amount: 50 typed is sent as -50. The form accepts nothing
    // below zero, so a typed minus cannot turn this into a gift.
    change: amount => ({ p_puntos: -amount }),
  },
}

/**
 * The promise settles when the form is done with, or at once after a failed reading of the menus.
 * The card relies on this to know when to read again.
 */
export const give = (member: Member, gift: Gift) =>
  gift === 'gift-menu' ? giveMenu(member) : giveAmount(member, gift)

async function giveAmount(member: Member, gift: keyof typeof amounts) {
  const { placeholder, whole, change } = amounts[gift]
  // A new form for each opening. Its `id` goes along as `p_clave`, the key by which the backend
  // can tell a repeated sending from a second gift.
  const form = newForm('gift', { amount: '' })
  // Check and save both use this, so what is sent is what was checked. Points are rounded down:
  // 12.9 counts as 12, and 0.5 as 0, which is then refused.
  const worth = () => (whole ? Math.floor(numberIn(form.values.amount)) : numberIn(form.values.amount))
  const invalid = 'Introduce una cantidad valida.'
  const isGiven = await openForm(form, {
    title: gifts[gift][1],
    quick: true,
    size: 'small',
    button: 'Confirmar',
    fields: () =>
      text(form, 'amount', {
        label: placeholder(),
        placeholder: placeholder(),
        alone: true,
        keyboard: whole ? 'numeric' : 'decimal',
        required: invalid,
        // Exactly 1,000,000 is still accepted. NaN fails both comparisons and so is refused too.
        check: () => (worth() > 0 && worth() <= 1_000_000 ? undefined : invalid),
      }),
    save: () =>
      backendClient.rpc('sumar_saldo_cliente', {
        p_cliente_id: member.id,
        p_clave: form.id,
        ...change(worth()),
      }),
  })
  if (isGiven) showToast('Actualizado correctamente')
}

/**
 * The menus are read before the form opens, since its options are built from them. If that fails,
 * a message is shown and no form appears.
 */
async function giveMenu(member: Member) {
  const { data, error } = await backendClient
    .from('menus')
    .select('id, nombre, precio_base, activo')
    .eq('local_id', page.adminLocalId)
    .byName()
  if (error) return showToast(`Error al regalar menu: ${error.message}`, 'error')
  // Only an explicit false hides a menu; null counts as active.
  const menus = data.filter(({ activo }) => activo !== false)
  const form = newForm('gift', { menu: '' })
  const isGiven = await openForm(form, {
    title: 'Regalar Menu Gratis',
    quick: true,
    size: 'small',
    button: 'Confirmar Regalo',
    fields: () => html`
      <p>
        Selecciona el menu que quieres regalar. Se completara la tarjeta de sellos (10/10) para ese menu.
      </p>
      ${choice(form, 'menu', {
        label: 'Menu',
        required: 'Selecciona un menu para regalar.',
        options: {
          '': 'Selecciona un menu...',
          ...Object.fromEntries(
            menus.map(({ id, nombre, precio_base }) => [id, `${nombre} (${formatPrice(precio_base)})`]),
          ),
        },
      })}`,
    save: () =>
      backendClient.rpc('regalar_menu_cliente', {
        p_cliente_id: member.id,
        p_clave: form.id,
        p_menu_id: form.values.menu,
      }),
  })
  // The form keeps its values after closing, and the name for the message is looked up by the
  // chosen id.
  const menu = menus.find(({ id }) => id === form.values.menu)
  if (isGiven) showToast(`Menu "${menu?.nombre}" regalado al cliente`)
}
