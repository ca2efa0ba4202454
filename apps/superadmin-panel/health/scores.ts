/** The restaurants with their scores, and how a score looks. */
import { html } from 'lit-html'
import type { Functions } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { publish } from '../../shared/handlers.ts'
import { newList } from '../../shared/kit/index.ts'

/**
 * Holds the scored restaurants that the health table and its dialog share, and the wording and
 * colours of each state. loadHealthScores fills `scores`, countOf counts its rows by state, and
 * lookOf and scoreMark give a row its look. The state is the row's own estado and is not worked
 * out from the number here.
 */
export type Health = Functions['crm_health_scores_all']['answer'][number] & { id: string }

export const scores = newList<Health>({
  async read() {
    const answer = await backendClient.rpc('crm_health_scores_all')
    // openHealthModal finds a row by this id, copied from local_id. An answer without data passes
    // through unchanged.
    return answer.data ? { ...answer, data: answer.data.map(row => ({ ...row, id: row.local_id })) } : answer
  },
  words: ({ nombre, owner_email, ciudad }) => [nombre, owner_email, ciudad],
})

export const loadHealthScores = () => scores.load()
publish({ loadHealthScores })

/**
 * The keys have to match the values of estado. `from` is only wording for the cards: changing it
 * moves no restaurant to another state.
 */
export const states = {
  sano: {
    label: '🟢 Sano',
    all: '🟢 Sanos',
    from: 'Score 75+',
    badge: 'badge-success',
    ring: 'border-success text-success',
  },
  regular: {
    label: '🟡 Regular',
    all: '🟡 Regulares',
    from: 'Score 50-74',
    badge: 'badge-warning',
    ring: 'border-warning text-warning',
  },
  en_riesgo: {
    label: '🟠 En riesgo',
    all: '🟠 En riesgo',
    from: 'Score 25-49',
    badge: 'badge-accent',
    ring: 'border-accent text-accent',
  },
  critico: {
    label: '🔴 Crítico',
    all: '🔴 Críticos',
    from: 'Score 0-24',
    badge: 'badge-error',
    ring: 'border-error text-error',
  },
}
export type State = keyof typeof states

/**
 * An estado without an entry borrows the look of regular, so a badge and a ring are there for it
 * too.
 */
export const lookOf = ({ estado }: Health) => states[estado as State] ?? states.regular

export const countOf = (state: State) => scores.rows?.filter(({ estado }) => estado === state).length ?? 0

export const scoreMark = (restaurant: Health) => html`<span
  class="money grid size-11 place-content-center rounded-full border-3 text-base font-bold ${lookOf(restaurant).ring}"
>${restaurant.score}</span>`
