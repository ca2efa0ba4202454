/** Whether a restaurant's card terminal gets its amounts from here. If not, people type them in there and note the payment. */
import { backendClient } from './backend/index.ts'

export const drivesTerminal = (isDemo: boolean) => {
  const { cardTerminals } = backendClient.settings
  return cardTerminals === 'real' || (cardTerminals === 'trial' && isDemo)
}
