-- Sorts document numbers: the longer one is the greater, so that AB10000 follows AB9999. A text that begins with a digit
-- or a sign is no document number.
create function numbered(j jsonb) returns text language sql immutable parallel safe as $$
  select case when jsonb_typeof(j) = 'string' and length(j #>> '{}') between 1 and 100 and j #>> '{}' !~ '^[-+. \t\r\n0-9]'
    then lpad(length(j #>> '{}')::text, 3, '0') || (j #>> '{}') end
$$;
