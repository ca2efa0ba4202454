-- Money that came back to a gift card when its time was over could not be spent: it can for a month from now.
update public.tarjetas_regalo card set fecha_caducidad = now() + interval '1 month'
where saldo_actual > 0 and fecha_caducidad < now() + interval '1 month' and exists (
  select from private.benefit_uses
  where gift_card = card.id and money > 0 and returned_at > card.fecha_caducidad - interval '1 month');
