-- Kitchen tickets: every order is printed once, by whichever till takes it first. What paper has said stands in each dish.

/**
 * How many dishes of an order stand otherwise than the kitchen's paper says: `owedOnPaper` of `domain/orders/paper.ts`. What is
 * taken along and planned for later waits for its hour.
 */
create function private.owed_on_paper(placed public.comandas) returns integer
  language sql immutable set search_path = '' as $$
  select case when placed.tipo <> 'Mesa' and placed.estado in ('abierta', 'pendiente_pago') then 0 else
    jsonb_array_length(jsonb_path_query_array(placed.items, '$[*] ? (
      !(@.es_descuento == true || @.es_club_discount == true || @.nombre == "Para más tarde")
      && (@.estado_item == "cancelado" && (@.papel.dice != "cancelado" || !exists(@.papel) && exists(@.en_impresora))
        || (!exists(@.estado_item) || @.estado_item == "en_cocina" || @.estado_item == "en_espera")
          && (!exists(@.papel) || @.papel.dice == "cancelado" || $mesa != null && !(@.papel.mesa == $mesa)
            || @.papel.dice == "en_espera" && !(@.estado_item == "en_espera"))))',
      jsonb_build_object('mesa', placed.mesa_id))) end
$$;

create function private.count_owed_paper() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare owed integer := private.owed_on_paper(new);
begin
  new.impresa := owed = 0;
  if new.impresa then
    new.sin_papel_desde := null;
  elsif tg_op = 'INSERT' or owed > private.owed_on_paper(old) then
    new.sin_papel_desde := now();
  end if;
  return new;
end $$;
-- by their name after all that changes its dishes
create trigger paper_owed before insert or update on public.comandas
  for each row execute function private.count_owed_paper();

-- ---------------------------------------------------------------- what all tills hear at once

create table private.heard_by_tills (
  local_id uuid not null references public.locales on delete cascade,
  id text not null,
  heard_at timestamptz not null default now(),
  primary key (local_id, id)
);
comment on table private.heard_by_tills is
  'Messages for all tills of a restaurant on which one of them acts. They are forgotten after a day.';

/** Answers true to the first till that asks with this id. */
create function public.rpc_soy_la_primera(p_local_id uuid, p_id text) returns boolean
  language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for(p_local_id, 'Cajero');
  delete from private.heard_by_tills where local_id = p_local_id and heard_at < now() - interval '1 day';
  insert into private.heard_by_tills (local_id, id) values (p_local_id, p_id) on conflict do nothing;
  return found;
end $$;

grant execute on function public.rpc_soy_la_primera to zantivo_account, zantivo_staff;
