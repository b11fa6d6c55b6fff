-- How many bytes each account has written in records on `day`, the last day on which it wrote.
create table write_space (
  uid text primary key,
  day numeric not null,
  bytes numeric not null
);
