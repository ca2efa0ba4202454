/**
 * A console on the page itself, for handsets that have none: `?debug=1` switches it on for this device until a page is
 * opened with `?debug=0`. It comes from this site like everything else.
 */
const key = 'zv_debug'

if (location.search.includes('debug=1')) localStorage.setItem(key, '1')
else if (location.search.includes('debug=0')) localStorage.removeItem(key)

if (localStorage.getItem(key) === '1') import('eruda').then(({ default: console }) => console.init())
