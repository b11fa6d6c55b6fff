/*
 * Describes the staff table: the form, the list cards and a sample row for the people who work in
 * a company. The columns written here cover the person's post and contact details, while the
 * builders from `person.ts` supply the items for identity, skills, career and accounts, and the
 * closing fields. `Edit.ts` in this folder turns the description into a form, and its question
 * before saving compares `state` with the loaded record, along with the ids behind `name` and
 * `position`. Renaming one of these columns therefore affects that question as well.
 */
import {
  birthday,
  checks,
  choices,
  confidential,
  confidentialBut,
  col,
  hiddenAndLocked,
  labelledSlot,
  noPrint,
  editable,
  phone,
  rows,
  sheet,
  slot,
} from '#app/words/columns.ts'
import { careerFields, identityFields, payAccountFields, personBookkeeping, skillFields } from '#app/words/person.ts'
import type { TableData } from '#model/table.ts'

/**
 * Both the default of the `city` column and the city in the sample row, so the two stay the same.
 */
const city = '广东省深圳市南山区'

/**
 * `choices` maps each label to the text that is stored, so a default has to be the stored text:
 * `state` starts as '1', which is 在职, not as the label. Where presets are spread into an option
 * object, later keys win, so an override has to stand after the preset. The sample job number
 * '100' has three characters, the lower bound in `isLength(3, 6)`. The sample birthday is in
 * milliseconds: 631123200000 is midnight on 1990-01-01 at UTC+8.
 */
export default {
  tbname: 'T_staff',
  blocksCompanyDeletion: 'N名员工',
  keptInUse: '请将状态改为“离司”',
  describesPeople: true,
  upfileTitle: '上传证件照片/文件等',
  tb_options: {
    tbname: '员工',
    ...sheet(),
    columns: [
      col('name', '名称', 'selSupplier', {
        selTbname: 'uni-id-users',
        selisEdit: true,
        returnObj: true,
        funs: [checks.isNotEmpty()],
      }),
      col('sex', '性别', 'radioGroup', {
        defaultVal: '0',
        items: choices({ 女: '0', 男: '1' }),
        funs: [checks.isNotEmpty()],
      }),
      col('birthday', '生日', 'calendar', birthday),
      col('telphone', '手机', 'text', { ...phone, funs: [checks.isPhone()] }),
      col('city', '现在城市', 'city', { defaultVal: city }),
      col('address', '现在地址', 'textarea', confidential),
      col('jobNum', '工号', 'text', {
        ignoresZeros: true,
        hint: '考勤机上的工号须与此一致',
        funs: [
          checks.fills('jobNumber', { len: '4' }),
          checks.isNotEmpty(),
          checks.isNoRepeat(),
          checks.isLength(3, 6),
        ],
      }),
      col('selfCertify', '身份证明', 'array', {
        ...confidential,
        items: identityFields(),
        funs: [checks.isNotEmpty()],
      }),
      col('structure', '部门', 'selSupplier', {
        ...hiddenAndLocked,
        selTbname: 'T_structure',
        funs: [checks.isNotEmpty()],
      }),
      col('position', '职位', 'selSupplier', {
        selTbname: 'T_position',
        // A position that workers have can't be deleted: without a position, their menus would list nearly all tables.
        blocksDeletion: 'N名员工任此职位',
        funs: [checks.isNotEmpty()],
      }),
      col('residence', '住宿', 'autocomplete', {
        defaultVal: '外住',
        source: ['外住', '301宿舍', '302宿舍', '303宿舍', '304宿舍'],
      }),
      col('skillCertify', '学历技能', 'array', { ...confidential, items: skillFields() }),
      col('resume', '工作简历', 'array', { ...confidential, items: careerFields() }),
      // a colleague who pays the wages has to know the accounts
      col('payAccount', '结算账号', 'array', { ...confidentialBut('T_salary'), items: payAccountFields() }),
      col('state', '状态', 'radioGroup', {
        defaultVal: '1',
        items: choices({ 未加入: '0', 在职: '1', 长假: '2', 离司: '3' }),
        funs: [checks.isNotEmpty()],
      }),
      col('productId', '引用id', 'cardObj', { ...hiddenAndLocked, ...noPrint, cardTbname: 'uni-id-users' }),
      ...personBookkeeping({
        // photos of identity papers
        files: { ...editable, ...confidential },
        remark: { ...editable, ...confidential },
        up_time: { ...editable, title: '入职时间', typed: true, funs: [checks.isNotEmpty()] },
      }),
    ],
    // Keep this order: `personal-strip.vue` finds some entries by their place, and replaces them on the home tab.
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '名称', 'name'),
      slot('图标', '状态', 'state'),
      slot('分类', '部门', 'structure'),
      labelledSlot('其它', '职位', 'position'),
      labelledSlot('其它', '工号', 'jobNum'),
      labelledSlot('其它', '住宿', 'residence'),
      slot('其它', '手机', 'telphone'),
      labelledSlot('其它', '入职时间', 'up_time'),
    ],
  },
  startsEmpty: true,
  defaultData: rows(
    [
      'name',
      'sex',
      'birthday',
      'telphone',
      'city',
      'address',
      'jobNum',
      'selfCertify',
      'structure',
      'position',
      'residence',
      'skillCertify',
      'resume',
      'payAccount',
      'state',
    ],
    ['示例员工', 1, 631123200000, '13800000000', city, '示例路1号', '100', '', '', '', '', '', '', '', ''],
  ),
} satisfies TableData
