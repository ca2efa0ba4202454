-- Diners divide the bill of their table from their own phones, as the till does.

/**
 * Divides the bill among the guests, or ends a division of which nobody has paid a part yet (null). Whoever asks for the
 * division that is there already gets it.
 */
create function public.rpc_dividir_entre_comensales(p_device_id text, p_partes integer) returns void
  language plpgsql security definer set search_path = '' as $$
declare
  diner public.comensales := private.must_have_joined(p_device_id);
  at_table public.mesas := private.lock_bill(access.table_id(), diner.sesion_id);
  is_divided boolean := coalesce(
    private.orders_divided(at_table.split_config) && (private.bill_of(at_table)).orders, false);
begin
  if is_divided and at_table.split_config -> 'partes' = to_jsonb(p_partes) then
    return;
  elsif is_divided and exists (select from private.parts_of(at_table) where paid) then
    raise 'Ya se ha pagado una parte de la cuenta. Paga la tuya, o pide ayuda al camarero.';
  elsif is_divided and p_partes is not null then
    raise 'En la mesa ya habéis dividido la cuenta entre %.', at_table.split_config ->> 'partes';
  end if;
  perform private.divide_bill(at_table, p_partes);
end $$;

grant execute on function public.rpc_dividir_entre_comensales to zantivo_anon;
