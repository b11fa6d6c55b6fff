/*
 * Builds a made-up reply of the server with four staff records, and exports it as a JSON string.
 */
import type { Own } from '#model/page.ts'
import type { TableData } from '#model/table.ts'

/**
 * One entry of a permission list: everything but deleting is allowed.
 */
const rights = (cnName: string, tbname: string) => ({
  cnName,
  tbname,
  permission: { look: true, add: true, edit: true, del: false },
})

/**
 * `at` keeps the ids and job numbers apart: 2 gives `sample-staff-2` and `Z02`. The position and
 * the wage are nested as whole records, not as ids.
 */
const person = (at: number, name: string, jobName: string, structureName: string, salary: number) => ({
  _id: `sample-staff-${at}`,
  name,
  position_fid: {
    _id: `sample-position-${at}`,
    jobName,
    structureName,
    jobNumber: `Z0${at}`,
    supervisorName: '经理',
    permission: [rights('商品出库', 'T_outProduct'), rights('商品入库', 'T_inProduct')],
  },
  wage_fid: {
    _id: `sample-wage-${at}`,
    name: `${jobName}工资`,
    salary,
    minSalary: 2000,
    trySalay: 80,
    tryMonth: 3,
  },
})

/** An example of a reply, for developers: the test page, to which no page leads, writes it to the console. */
const reply = {
  result: {
    code: 200,
    msg: '查询成功',
    data: {
      affectedDocs: 4,
      data: [
        person(1, '林小满', '仓管', '仓储部', 5200),
        person(2, '周立夏', '车工', '生产部', 5600),
        person(3, '许白露', '会计', '财务部', 6000),
        person(4, '孟冬至', '跟单', '销售部', 5000),
      ],
    },
    body: {},
  },
}

/**
 * With an empty `tbname`, `placeOf` can't find this description by name.
 */
export default { tbname: '', sample: JSON.stringify(reply) } satisfies TableData & Own<'sample'>
