insert into private.buckets (name, most_bytes, media_types)
select 'empleados', most_bytes, media_types from private.buckets where name = 'assets';
insert into private.bucket_paths (bucket, path, roles) values ('empleados', '<local>/%', '{}');
