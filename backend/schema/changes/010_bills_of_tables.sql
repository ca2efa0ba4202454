-- Bills of tables are divided and charged by functions; the data stay as they are. Orders know more of their tickets.

alter table public.comandas
  add impresion_dudosa boolean not null default false,
  add impresa_en text[] not null default '{}';
