-- What restaurants write by mail, all of it in the service's name. Anybody can open one, so each mail is asked for here, and counted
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
 * Asks for a mail of a restaurant, and counts it. `refusal` says why it may not go; null when it may. `instead` is what to do when it
 * does not. `signature` is the name that may stand in it; null while the restaurant has no words of its own. `answers_to` is who reads
 * the answers, `counted` as what it is among the tries. Where no mail server is (`is_sent`), mails reach nobody and may say anything.
 */
create function private.ask_to_mail(restaurant uuid, kind text, address text, is_sent boolean, sign_in uuid default null)
  returns table (refusal text, instead text, signature text, answers_to text, counted text)
  language plpgsql set search_path = '' as $$
declare
  place public.locales;
  sender public.locales;
  bounds record;
  is_new boolean;
  reached integer;
  times integer;
begin
  select * into place from public.locales where id = restaurant;
  select * into strict bounds from private.mail_kind(kind);
  instead := bounds.instead;
  if private.is_visitors_demo(restaurant) then
    refusal := 'La demostración no envía correos.';
    return next;
    return;
  end if;
  address := lower(trim(address));
  refusal := case when is_sent then private.no_own_words(place, sign_in) end;
  signature := case when refusal is null then place.nombre end;
  answers_to := private.owners_address(place);
  if bounds.reader = 'guest' then
    refusal := null;
  elsif refusal is not null then
    return next;
    return;
  end if;

  sender := private.mails_count_for(place, bounds.reader);
  counted := format('%s mail %s', kind, sender.id);
  -- mails at the same moment wait for each other, or all of them would pass
  perform pg_advisory_xact_lock(hashtextextended(counted, 0));
  select count(distinct who), count(*) filter (where who = address) into reached, times from private.tries
  where what = counted
    -- what a campaign had to leave goes on the next morning
    and at > now() - case kind when 'campaign' then interval '14 hours' else interval '1 day' end;
  is_new := signature is null or sender.creado_el > now() - interval '7 days';
  if times = 0 and reached >= (case when is_new then bounds.at_first else bounds.addresses end) then
    refusal := format('Hoy ya habéis escrito a %s direcciones distintas, y a otras no se puede hasta mañana.', reached);
  elsif times >= bounds.each
    -- many restaurants may name the same one
    or (bounds.reader = 'anybody' and not private.may_try('mail to anybody', address, 60, interval '1 day'))
  then
    refusal := 'Esa dirección ya ha recibido hoy demasiados correos como este.';
  else
    insert into private.tries (what, who) values (counted, address);
  end if;
  return next;
end $$;
