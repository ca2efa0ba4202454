-- Photos of products are files.

insert into private.bucket_paths (bucket, path, roles) values ('productos', '<local>/%', '{}');
