/** State of the whole page. */
export const page = {
  /** "none": there is no restaurant to show. */
  start: 'loading' as 'loading' | 'none' | 'running',
  restaurantId: '',
  restaurantName: '',
  /** The wanted range: "today", "week" (7 days before today and today) or "month" (30 days). */
  range: 'today',
}
