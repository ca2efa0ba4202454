/** How a cook moves dishes on. */

export function itemTouchStart(_event: Event, _orderId: string, _line: number, _dish?: number) {}
export function itemTouchMove(_event: Event) {}
export function itemTouchEnd(_event: Event, _orderId: string, _line: number, _dish?: number) {}
export function marcharPase(_orderId: string, _course: number) {}
export function todoListoEstacion(_orderId: string) {}
