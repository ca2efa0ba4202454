-- A restaurant's settings: what everybody may know of them, and changes by key.

/** The named keys of an object. */
create function private.only_keys(object jsonb, variadic keys text[]) returns jsonb
  language sql immutable set search_path = '' as $$
  select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(object) where key = any (keys)
$$;

/** What anybody who knows the restaurant's id may read: its name and look, its hours, what it sells outside. */
create function public.get_public_local(p_local_id uuid) returns table (
  id uuid, nombre text, logo_url text, color_primario text, zona_horaria text, config_fiscal jsonb,
  idiomas_carta text[], bot_active boolean, waiter_call_active boolean,
  config_servicio jsonb, horarios jsonb, horarios_servicios jsonb, dias_cerrados jsonb, pausa_servicios jsonb,
  tiempo_preparacion_min integer, reparto_activo boolean, horario_reparto jsonb, config_impresoras jsonb,
  es_demo boolean)
  language sql stable security definer set search_path = '' as $$
  select l.id, l.nombre, l.logo_url, l.color_primario, l.zona_horaria, l.config_fiscal,
    l.idiomas_carta, l.bot_active, l.waiter_call_active,
    private.only_keys(l.config_servicio, 'salon', 'takeaway', 'delivery', 'reservas', 'max_pax_reserva',
      'duracion_reserva', 'metodos_pago_web', 'tarifa_envio', 'minimo_delivery', 'codigos_postales_permitidos'),
    l.horarios, l.horarios_servicios, l.dias_cerrados, l.pausa_servicios,
    l.tiempo_preparacion_min, l.reparto_activo, l.horario_reparto,
    -- whether cards are taken; of the key there are only dots
    jsonb_build_object('integraciones',
      private.only_keys(l.config_impresoras -> 'integraciones', 'stripe_enabled', 'stripe_key')),
    l.es_demo
  from public.locales l where l.id = p_local_id and l.eliminado_el is null
$$;
grant execute on function public.get_public_local to zantivo_anon, zantivo_account, zantivo_staff;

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
