-- Kitchen tickets: every order is printed once, by whichever till takes it first.

/**
 * Takes an order for printing and answers it as it stands; nothing when it is not to be printed, or not by this page. Of
 * all tills that ask at once, one gets it. It is that page's for half a minute, and for longer if it asks again. A till
 * that died in between leaves it to the next one, which cannot know whether the ticket is out (`impresion_dudosa`).
 * `p_pagina` is the device's id and, after a blank, one of the page alone.
 *
 * What has failed is tried again by itself after a while, nine times at most, and never when the ticket may be out: then
 * a person asks for it (`p_a_mano`). `p_otra_vez` prints an order again that has been printed.
 */
create function public.rpc_tomar_impresion(
  p_comanda_id uuid, p_pagina text, p_a_mano boolean default false, p_otra_vez boolean default false
) returns setof public.comandas language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for((select local_id from public.comandas where id = p_comanda_id), 'Cajero');
  return query update public.comandas set
    impresa = false,
    device_imprimiendo = p_pagina,
    lock_expires_at = now() + interval '30 seconds',
    impresion_dudosa = not p_otra_vez and (impresion_dudosa or coalesce(device_imprimiendo <> p_pagina, false)),
    impresa_en = case when p_otra_vez then '{}' else impresa_en end,
    impresa_hasta = case when not p_otra_vez then impresa_hasta end
  where id = p_comanda_id and (p_otra_vez or not impresa) and estado <> 'cancelada'
    -- what is planned for later waits for its hour
    and (tipo = 'Mesa' or estado <> 'pendiente_pago')
    and case
      when device_imprimiendo = p_pagina then true
      when device_imprimiendo is not null then lock_expires_at < now()
      when p_a_mano or p_otra_vez or ultimo_error_impresion is null then true
      else lock_expires_at < now() and intentos_impresion < 9 and not impresion_dudosa
    end
  returning *;
end $$;

/**
 * Notes what became of an order's tickets: all are out, or `p_error` says why not. Then `p_impresa_en` names those that
 * are, and `p_dudosa` says that another may be. `p_hasta` is the last of the dishes added later that the tickets had: what has
 * come since is still to be printed. Answers whether the order was still this page's.
 */
create function public.rpc_anotar_impresion(
  p_comanda_id uuid, p_pagina text, p_error text default null, p_impresa_en text[] default '{}',
  p_dudosa boolean default false, p_hasta integer default null
) returns boolean language plpgsql security definer set search_path = '' as $$
begin
  perform access.must_work_for((select local_id from public.comandas where id = p_comanda_id), 'Cajero');
  if p_error is null then
    update public.comandas set impresa = (private.last_added(items) > p_hasta) is not true,
      impresa_hasta = coalesce(p_hasta, private.last_added(items)), impresa_en = '{}',
      impresa_el = now(), impresa_por_device = split_part(p_pagina, ' ', 1),
      ultimo_error_impresion = null, impresion_dudosa = false, device_imprimiendo = null, lock_expires_at = null
    where id = p_comanda_id and not impresa;
  else
    update public.comandas set intentos_impresion = intentos_impresion + 1, ultimo_error_impresion = p_error,
      -- what is out lacks what has come since: all of it is printed anew
      impresa_en = case when private.last_added(items) > p_hasta then '{}' else p_impresa_en end,
      impresion_dudosa = p_dudosa or coalesce(private.last_added(items) > p_hasta and p_impresa_en <> '{}', false),
      device_imprimiendo = null, lock_expires_at = now() + interval '30 seconds'
    where id = p_comanda_id and not impresa and device_imprimiendo = p_pagina;
  end if;
  return found;
end $$;

grant execute on function public.rpc_tomar_impresion, public.rpc_anotar_impresion to zantivo_account, zantivo_staff;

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
