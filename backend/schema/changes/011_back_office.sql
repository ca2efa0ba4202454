-- Photos of products are files.

insert into private.bucket_paths (bucket, path, roles) values ('productos', '<local>/%', '{}');

-- Two people may change the options of one group.
alter table public.modificadores add version integer not null default 1;
