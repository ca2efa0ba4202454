/**
 * Tells the parts of the start page that sales may have changed:
 *
 *   whenSold(() => history.load())
 */
import { followSales } from '../../shared/sales/follow.ts'
import { managedIds } from '../restaurants/list.ts'
import { page } from '../state.ts'

const works: (() => unknown)[] = []
let isFollowing = false

export function whenSold(work: () => unknown) {
  works.push(work)
}

export function dashSubscribeLive() {
  if (isFollowing) return
  isFollowing = true
  const isOpen = () => page.entry?.key === 'dashboard'
  followSales({ name: 'admin-dashboard-live', restaurants: managedIds(), anyway: 300_000, isOpen }, () =>
    Promise.all(works.map(work => work())),
  )
}
