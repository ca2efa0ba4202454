-- What is on paper already is not printed again with the next dish.
alter table public.comandas add impresa_hasta integer;
update public.comandas set impresa_hasta = 0 where impresa and creado_el > now() - interval '1 day';
-- Guests who have paid on their phones keep their table while something is still to come.
alter table public.mesa_sesiones add pagada_el timestamptz;
