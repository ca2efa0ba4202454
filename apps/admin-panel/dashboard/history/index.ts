import { nothing } from 'lit-html'

/** What has been sold, ticket by ticket. */
export const historyPanel = () => nothing
