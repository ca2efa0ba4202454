/** A device that has worked for a restaurant is one tap away from it. */
const office = '/admin-panel/index'

export function greetRestaurant() {
  const name = knownName()
  if (typeof name !== 'string' || !name.trim()) return
  const dot = made('span', 'size-2.5 shrink-0 rounded-full bg-success')
  const restaurant = made('span', 'max-w-40 truncate max-sm:hidden', name)
  const toPanel = link('btn btn-neutral h-11 text-base', 'Ir al Panel')
  document.getElementById('auth-nav-container')?.replaceChildren(dot, restaurant, toPanel)
  const enter = link('btn btn-primary h-14 max-w-full px-7 text-lg', '')
  enter.append(made('span', 'truncate', `Acceder a ${name} →`))
  document.getElementById('auth-hero-container')?.replaceChildren(enter)
}

/** Of a private window, or of what somebody else has written there, there is none. */
function knownName(): unknown {
  try {
    return JSON.parse(localStorage.getItem('currentLocal') ?? 'null')?.nombre
  } catch {
    return null
  }
}

const link = (look: string, text: string) => Object.assign(made('a', look, text), { href: office })

function made<Tag extends 'a' | 'span'>(tag: Tag, className: string, textContent = '') {
  return Object.assign(document.createElement(tag), { className, textContent })
}
