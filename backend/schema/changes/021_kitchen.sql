-- What is on paper already is not printed again with the next dish.
alter table public.comandas add impresa_hasta integer;
update public.comandas set impresa_hasta = 0 where impresa and creado_el > now() - interval '1 day';
