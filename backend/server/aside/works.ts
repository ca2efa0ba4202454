/** The works of the worker threads. A work gets and answers plain data. */
export { quarterBooks } from '../../../domain/quarter-books/books.ts'
export { packQuarter } from '../../../domain/quarter-books/package.ts'
export { asPlainText, cleanMail } from '../../outside/clean-markup.ts'
