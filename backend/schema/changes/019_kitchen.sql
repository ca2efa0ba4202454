-- A dish that comes to an order on paper is printed alone.
alter table public.comandas add impresa_hasta integer;
-- Guests who have paid on their phones keep their table while something is still to come.
alter table public.mesa_sesiones add pagada_el timestamptz;
