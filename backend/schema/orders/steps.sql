-- The steps that people take with orders. What each of them does stands in `domain/orders/steps.ts`, for pages and service alike.

create table private.steps_taken (
  local_id uuid not null references public.locales on delete cascade,
  clave uuid not null,
  taken_at timestamptz not null default now(),
  primary key (local_id, clave)
);
comment on table private.steps_taken is 'One press is stored once, however often it is sent. Kept for a day.';
create index on private.steps_taken (local_id, taken_at);

create function private.note_step(restaurant uuid, key uuid) returns void language plpgsql set search_path = '' as $$
begin
  delete from private.steps_taken where local_id = restaurant and taken_at < now() - interval '1 day';
  insert into private.steps_taken (local_id, clave) values (restaurant, key);
end $$;
