-- The menu assistant that diners may ask, and the restaurant's keys for the AI services.

create table public.ai_config (
  local_id uuid primary key references public.locales on delete cascade,
  name text not null default 'TarvoBot',
  system_prompt text,
  extra_knowledge text,
  tone text not null default 'casual',
  creativity numeric not null default 30,
  priority_ids uuid[] not null default '{}',
  -- '' is the service's free model
  openrouter_model text not null default '',
  openrouter_api_key text,
  gemini_api_key text,
  updated_at timestamptz not null default now()
);

alter table public.ai_config enable row level security;
grant select, insert, update on public.ai_config to zantivo_account, zantivo_staff;
create policy "managers set it up" on public.ai_config to zantivo_account, zantivo_staff
  using (local_id in (select access.managed()));
