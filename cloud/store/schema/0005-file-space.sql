-- How many bytes each account has stored in files.
create table file_space (
  uid text primary key,
  bytes numeric not null
);
