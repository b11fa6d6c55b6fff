-- A pay line has the person's name, for users who may not look at the staff: older lines get it here.
do $$ begin
  if to_regclass('"T_salaryDetail"') is null or to_regclass('"T_staff"') is null then return; end if;
  update "T_salaryDetail" as line set doc = line.doc || jsonb_build_object('name', staff.doc -> 'name')
  from "T_staff" as staff
  where staff._id = line.doc ->> 'productId' and staff.gid = line.gid and staff.doc ? 'name'
    and coalesce(line.doc ->> 'name', '') = '';
end $$;
