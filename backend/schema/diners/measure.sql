-- Rate limits for the guests at a table: what a large party does. The table's code is printed, and whoever has photographed it
-- gets no further from home.

/**
 * Counts what a phone does at its table, and stops what no party does. It is counted by phone at whichever tables, by table,
 * and by address: the phones of a whole dining room may share that of its Wi-Fi.
 */
create function private.must_be_a_party(doing text, phone text, units integer default 1) returns void
  language plpgsql set search_path = '' as $$
declare
  restaurant text := access.table_restaurant() || ' ';
  address text := nullif(private.source(), '');
  measure record;
begin
  select * into strict measure from (values
    ('platos', 200, 300, 600, interval '10 minutes',
      'Son muchos platos en poco tiempo. Se quedan en el carrito: pídeselos al camarero.'),
    ('llamadas', 10, 20, 100, interval '10 minutes',
      'Ya habéis llamado muchas veces. Pregunta al camarero cuando pase.'),
    ('preguntas', 30, 100, 1000, interval '1 day',
      'Por hoy ya he contestado mucho. Pregunta a tu camarero.'),
    ('mesas', 6, 120, 600, interval '3 hours',
      'Este móvil se ha unido ya a muchas mesas. Pide al camarero.')
  ) measures (what, by_phone, by_table, by_address, span, refusal) where what = doing;
  if phone is not null
      and not private.may_try(doing || ' móvil', restaurant || left(phone, 100), measure.by_phone, measure.span, units)
    or not private.may_try(doing || ' mesa', access.table_id()::text, measure.by_table, measure.span, units)
    or address is not null
      and not private.may_try(doing || ' lugar', restaurant || address, measure.by_address, measure.span, units)
  then
    raise '%', measure.refusal;
  end if;
end $$;
