-- Gives the value at a path, as in 0001.sql, but quickly for lists of plain objects, and with a time limit for long ones.
create or replace function at(j jsonb, path text[]) returns jsonb language sql immutable parallel safe as $$
  select case
    when cardinality(path) = 0 then j
    when jsonb_typeof(j) = 'array' then (
      select coalesce(jsonb_agg(found order by n), '[]')
      from (
        select n, case
          when cardinality(path) = 1 and jsonb_typeof(element) = 'object' then element -> path[1]
          else at(element, path) end as found
        from jsonb_array_elements(j) with ordinality as e(element, n)
      ) as found_in_elements
      where found is not null and in_time(700)
    )
    else at(j -> path[1], path[2:])
  end
$$;
