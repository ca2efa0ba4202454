-- A restaurant's settings, changed by key.

/** The named keys of an object; none of what is no object. */
create function private.only_keys(object jsonb, variadic keys text[]) returns jsonb
  language sql immutable set search_path = '' as $$
  select coalesce(jsonb_object_agg(key, value), '{}')
  from jsonb_each(case jsonb_typeof(object) when 'object' then object end) where key = any (keys)
$$;

/** Puts the given keys into one of the restaurant's settings objects and leaves the others as they are.
    Answers the whole object. */
create function public.guardar_ajustes(p_local_id uuid, p_objeto text, p_claves jsonb) returns jsonb
  language plpgsql set search_path = '' as $$
declare stored jsonb;
begin
  if p_objeto not in ('datos_fiscales', 'config_fiscal', 'config_servicio', 'config_impresoras', 'config_kds',
    'config_alertas', 'config_web_buttons', 'horarios', 'horarios_servicios', 'pausa_servicios')
    or jsonb_typeof(p_claves) <> 'object'
  then
    raise invalid_parameter_value using message = format('No hay ajustes "%s".', p_objeto);
  end if;
  execute format('update public.locales set %1$I = %1$I || $1 where id = $2 returning %1$I', p_objeto)
    into stored using p_claves, p_local_id;
  if stored is null then
    raise insufficient_privilege using message = 'No puedes cambiar los ajustes de este restaurante.';
  end if;
  return stored;
end $$;
grant execute on function public.guardar_ajustes to zantivo_account, zantivo_staff;
