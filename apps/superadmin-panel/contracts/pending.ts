/** How many sales reps have not signed their contract yet. */
export const countPending = async () => {}
