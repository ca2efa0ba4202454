insert into private.buckets (name, most_bytes, media_types)
select 'empleados', 1024 * 1024, media_types from private.buckets where name = 'assets';
insert into private.bucket_paths (bucket, path, roles) values ('empleados', '<local>/%', '{}');
