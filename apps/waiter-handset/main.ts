/** The old address of the waiters' page. */
location.replace(`/waiter-panel/${location.search}`)
