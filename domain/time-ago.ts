/** How long ago something was, in a word: "ahora", "hace 5m", "hace 3h", "hace 2d". */
export function timeAgo(moment: string | number | Date, now: number) {
  const minutes = Math.floor((now - new Date(moment).getTime()) / 60_000)
  if (minutes < 1) return 'ahora'
  if (minutes < 60) return `hace ${minutes}m`
  const hours = Math.floor(minutes / 60)
  return hours < 24 ? `hace ${hours}h` : `hace ${Math.floor(hours / 24)}d`
}
