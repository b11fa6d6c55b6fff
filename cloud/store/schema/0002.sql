-- By this document numbers are ordered: the longer one is the greater, so that 10000 follows 9999 behind the same
-- letters. What begins like a number of another kind is none.
create function numbered(j jsonb) returns text language sql immutable parallel safe as $$
  select case when jsonb_typeof(j) = 'string' and length(j #>> '{}') between 1 and 100 and j #>> '{}' !~ '^[-+. \t\r\n0-9]'
    then lpad(length(j #>> '{}')::text, 3, '0') || (j #>> '{}') end
$$;
