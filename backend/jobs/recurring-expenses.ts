/** Expenses that come back are entered on their day. */
import type { DatabaseJob } from './run.ts'

export const recurringExpenses: DatabaseJob = {
  name: 'gastos recurrentes',
  every: 600_000,
  due: 'private.restaurants_with_due_expenses()',
  task: 'private.enter_due_expenses',
}
