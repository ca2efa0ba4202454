/** The loyalty club, and what its members are told. Every part has a view of its own. */
import { html } from 'lit-html'
import { tabs } from '../../shared/kit/index.ts'
import { heading } from '../heading.ts'
import type { View } from '../view.ts'
import { campaigns } from './campaigns/index.ts'
import { type MarketingPart, marketingParts } from './parts.ts'
import { poster } from './poster.ts'
import { prizes } from './prizes.ts'
import { rules } from './rules.ts'
import { segmentsPart } from './segments.ts'
import { summary } from './summary.ts'
import { topClients } from './top-clients.ts'

const parts: Record<MarketingPart, View> = {
  resumen: summary,
  'top-clientes': topClients,
  segmentos: segmentsPart,
  premios: prizes,
  campanas: campaigns,
  reglas: rules,
  'qr-portal': poster,
}

const lastPart = 'zv_marketing_sub'

const isPart = (key: string | null): key is MarketingPart => key !== null && key in marketingParts

/** Without a part in the address, the one that was open last on this device. */
function partOf(key: string): MarketingPart {
  const last = localStorage.getItem(lastPart)
  return isPart(key) ? key : isPart(last) ? last : 'resumen'
}

function open(key: string) {
  const part = partOf(key)
  // the address then says where one is, and leads here again
  if (part !== key) return location.replace(`#marketing/${part}`)
  localStorage.setItem(lastPart, part)
  return parts[part].open(part)
}

export const marketing: View = {
  open,
  turnTo: open,
  draw(key) {
    const part = partOf(key)
    return html`
      ${heading(
        'Marketing y Fidelidad',
        'Configura recompensas, puntos y automatizaciones para tus clientes.',
      )}
      <div class="mb-5 lg:hidden">${tabs('marketing', marketingParts, part)}</div>
      ${parts[part].draw(part)}`
  },
}
