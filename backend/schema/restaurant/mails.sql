-- Mails of restaurants, all of them in the service's name. Anybody can open a restaurant, so a rate limit counts each mail here,
-- for all processes together.

/**
 * The kinds of mail. `reader`: a "guest" who has booked or ordered gets fixed texts, a "member" of the club what the restaurant
 * writes, and "anybody" is whom somebody at the restaurant names. So many different addresses are reached in a day, fewer by a new
 * restaurant, and each of them so many times. `instead`: what to do where no mail goes out.
 */
create function private.mail_kind(kind text)
  returns table (reader text, addresses integer, at_first integer, each integer, instead text)
  language sql immutable set search_path = '' as $$
  select k.reader, k.addresses, k.at_first, k.each, k.instead from (values
    ('order', 'guest', 2000, 200, 30, 'Avisa tú a tu cliente.'),
    ('booking', 'guest', 300, 100, 10, 'Avisa tú a tu cliente.'),
    ('invoice', 'guest', 300, 50, 30, 'Descárgala desde aquí.'),
    ('campaign', 'member', 2000, 100, 20, ''),
    ('campaign test', 'anybody', 5, 3, 20, 'Mientras, mira el email en la vista previa.'),
    ('accountant', 'anybody', 3, 2, 10, 'Descarga el ZIP y envíaselo tú.'),
    ('invitation', 'anybody', 10, 5, 3, 'Pásale tú el enlace.')
  ) k (kind, reader, addresses, at_first, each, instead) where k.kind = mail_kind.kind
$$;

/**
 * Why a restaurant writes nothing of its own yet; null when it may. `sign_in` is that of whoever wants to. Whoever opened a
 * restaurant without showing that the address is theirs is a stranger, and so is everybody in a demo.
 */
create function private.no_own_words(place public.locales, sign_in uuid) returns text
  language sql stable set search_path = '' as $$
  select case
    when place.es_demo then 'El restaurante de demostración no escribe a nadie de verdad.'
    when exists (select from private.accounts a where confirmed_at is null and (a.id = place.auth_user_id
      or a.id = (select account_id from private.sign_ins where id = sign_in)))
    then 'Confirma tu correo para poder enviar este: abre el enlace que te mandamos al crear la cuenta.' end
$$;

/** Where a restaurant's owner reads mails and the answers to the restaurant's own, once the address is known to be theirs. */
create function private.owners_address(place public.locales) returns text
  language sql stable set search_path = '' as $$
  select email from private.accounts
  where not place.es_demo and confirmed_at is not null and (email = place.owner_email or id = place.auth_user_id)
  order by email is not distinct from place.owner_email desc limit 1
$$;

/**
 * Whether a restaurant is one for all we know: it has taken payments, for a week at least it has been here, and its owner reads
 * mails. A restaurant opened to send spam is not there yet. Until then guests read fixed texts and the restaurant's name: neither
 * its dishes nor a picture of its own.
 */
create function private.is_known(place public.locales) returns boolean
  language sql stable set search_path = '' as $$
  select place.creado_el <= now() - interval '7 days' and private.no_own_words(place, null) is null
    and private.owners_address(place) is not null
    and exists (select from public.pagos where local_id = place.id and estado = 'confirmado' and importe > 0)
$$;

/**
 * Whether a customer is written to about an order from the web page; in the demo nobody is. One that costs nothing may name any
 * address: as long as nobody knows the restaurant, only that of the member who has ordered it counts.
 */
create function private.hears_of_order(place public.locales, costs numeric, member uuid, address text) returns boolean
  language sql stable set search_path = '' as $$
  select not place.es_demo and (costs > 0 or private.is_known(place) or exists (
    select from public.clientes c join private.accounts a on a.id = c.auth_user_id
    where c.id = member and c.local_id = place.id and a.confirmed_at is not null and a.email = lower(trim(address))))
$$;

/**
 * Which restaurant's mails these count as. An owner's restaurants share what the first one may send to "anybody", and in their first
 * week all of it: more restaurants reach no more strangers.
 */
create function private.mails_count_for(place public.locales, reader text) returns public.locales
  language sql stable set search_path = '' as $$
  select l from public.locales l
  where l.id = place.id or (l.auth_user_id = place.auth_user_id
    and (reader = 'anybody' or place.creado_el > now() - interval '7 days'))
  order by l.creado_el, l.id limit 1
$$;

/**
 * Counts a mail of a restaurant that nobody knows yet. All of these together fill no mailbox. Whoever asks for several mails at
 * once (`is_one_of_many`) waits for nobody: two of them could deadlock.
 */
create function private.may_reach_stranger(address text, is_one_of_many boolean) returns boolean
  language plpgsql set search_path = '' as $$
begin
  if not is_one_of_many then
    return private.may_try('mail of a new restaurant', address, 10, interval '1 day');
  elsif (select count(*) from private.tries
      where what = 'mail of a new restaurant' and who = address and at > now() - interval '1 day') >= 10 then
    return false;
  end if;
  insert into private.tries (what, who) values ('mail of a new restaurant', address);
  return true;
end $$;

/**
 * Asks for a mail of a restaurant, and counts it. `refusal` says why it may not go, to this address alone or (`is_for_all`) to any
 * other; null when it may. `instead` is what to do when it does not. `signature` is the name that may stand in it; null while the
 * restaurant has no words of its own. `has_words` says whether its other texts may stand there too. `answers_to` is who reads the
 * answers, `counted` as what it is among the tries. Where no mail server is (`is_sent`), mails reach nobody and may say anything.
 */
create function private.ask_to_mail(restaurant uuid, kind text, address text, is_sent boolean, sign_in uuid default null)
  returns table (refusal text, is_for_all boolean, instead text, signature text, has_words boolean, answers_to text, counted text[])
  language plpgsql set search_path = '' as $$
declare
  place public.locales;
  sender public.locales;
  bounds record;
  is_new boolean;
  is_stranger boolean;
  reached integer;
  times integer;
begin
  select * into place from public.locales where id = restaurant;
  select * into strict bounds from private.mail_kind(kind);
  instead := bounds.instead;
  is_for_all := true;
  if private.is_visitors_demo(restaurant) then
    refusal := 'La demostración no envía correos.';
    return next;
    return;
  end if;
  address := lower(trim(address));
  refusal := case when is_sent then private.no_own_words(place, sign_in) end;
  signature := case when refusal is null then place.nombre end;
  is_stranger := is_sent and not private.is_known(place);
  has_words := signature is not null and (bounds.reader <> 'guest' or not is_stranger);
  answers_to := private.owners_address(place);
  if bounds.reader = 'guest' and not place.es_demo then
    refusal := null;
  elsif refusal is not null then
    return next;
    return;
  end if;

  sender := private.mails_count_for(place, bounds.reader);
  counted := array[format('%s mail %s', kind, sender.id)];
  -- without a lock all mails at the same moment would pass
  perform pg_advisory_xact_lock(hashtextextended(counted[1], 0));
  select count(distinct who), count(*) filter (where who = address) into reached, times from private.tries
  where what = counted[1]
    -- what a campaign had to leave goes on the next morning
    and at > now() - case kind when 'campaign' then interval '14 hours' else interval '1 day' end;
  is_new := signature is null or sender.creado_el > now() - interval '7 days';
  if times = 0 and reached >= (case when is_new then bounds.at_first else bounds.addresses end) then
    refusal := format('Hoy ya habéis escrito a %s direcciones distintas, y a otras no se puede hasta mañana.', reached);
  elsif times >= bounds.each
    -- many restaurants may name the same one
    or (bounds.reader = 'anybody' and not private.may_try('mail to anybody', address, 60, interval '1 day'))
    -- whoever tries the own restaurant out writes to nobody else
    or (is_stranger and address is distinct from answers_to and not private.may_reach_stranger(address, kind = 'campaign'))
  then
    refusal := 'Esa dirección ya ha recibido hoy demasiados correos como este.';
    is_for_all := false;
  else
    insert into private.tries (what, who) values (counted[1], address);
    if is_stranger and address is distinct from answers_to then
      counted := counted || 'mail of a new restaurant'::text;
    end if;
  end if;
  return next;
end $$;
