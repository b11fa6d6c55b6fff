-- Reads a stored value as a number: typed numbers often arrive as text. Gives null for anything else, and never fails.
create function num(j jsonb) returns numeric language sql immutable parallel safe as $$
  select case jsonb_typeof(j)
    when 'number' then j::numeric
    when 'string' then case
      when length(j #>> '{}') <= 50 and j #>> '{}' ~ '^[ \t\r\n]*[-+]?([0-9]+\.?[0-9]*|\.[0-9]+)([eE][-+]?[0-9]{1,2})?[ \t\r\n]*$'
      then (j #>> '{}')::numeric end
  end
$$;

-- Gives the text by which records are looked up, such as an id or a name. Gives null for long texts and other values.
create function ref(j jsonb) returns text language sql immutable parallel safe as $$
  select case when jsonb_typeof(j) = 'string' and length(j #>> '{}') between 1 and 100 then j #>> '{}' end
$$;

-- Gives the value at a path in a record. If the path leads through a list, gives the list of its elements' values.
create function at(j jsonb, path text[]) returns jsonb language sql immutable parallel safe as $$
  select case
    when cardinality(path) = 0 then j
    when jsonb_typeof(j) = 'array' then (
      select coalesce(jsonb_agg(found order by n), '[]')
      from (select at(element, path) as found, n from jsonb_array_elements(j) with ordinality as e(element, n)) as found_in_elements
      where found is not null
    )
    else at(j -> path[1], path[2:])
  end
$$;

-- The form keys of stored records: a request that is sent again gets the first answer.
create table form_keys (
  tbname text not null,
  form_key text not null,
  _id text not null,
  made numeric not null,
  primary key (tbname, form_key)
);
create index on form_keys (made);
