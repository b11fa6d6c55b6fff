-- The pieces of one to three letters of a short text: their index finds people by a part of a name or number. Longer texts
-- and lists are always found, and then looked at one by one.
create function pieces(j jsonb, shortest int) returns text[] language sql immutable parallel safe cost 1000 as $$
  select case
    when j is null or j in ('null', '""') then '{}'
    when jsonb_typeof(j) = 'array' or length(j #>> '{}') > 100 then '{long text}'
    else (
      select array_agg(distinct substr(text, place, size) collate "C")
      from (select lower(j #>> '{}') as text) as lowered, generate_series(shortest, 3) as size,
        generate_series(1, length(text) - size + 1) as place
    )
  end
$$;
