-- A gift card is good until the end of the day that is printed on it.
update public.tarjetas_regalo c set fecha_caducidad =
  ((fecha_caducidad at time zone zona_horaria)::date + 1)::timestamp at time zone zona_horaria - interval '1 second'
from public.locales l where l.id = c.local_id and fecha_caducidad is not null;
