/*
 * Describes the résumé table `T_resume`: the rights on it, the columns of its form and the slots
 * of its cards. Four columns of type `array` hold rows of their own, whose fields come from the
 * functions for persons. The slots 图标 and 分类 name no column and so have nothing to show from the
 * record.
 */
import { birthday, choices, col, labelledSlot, phone, sheet, shown, slot } from '#app/words/columns.ts'
import { careerFields, identityFields, payAccountFields, personBookkeeping, skillFields } from '#app/words/person.ts'
import type { TableData } from '#model/table.ts'

/**
 * The entries of `hiddenFromVisitors` are compared with field names as they stand, so a renamed
 * column must be renamed there too, or visitors would no longer be kept from it. The default of
 * `sex`, '0', has to be one of its choices, here 女.
 */
export default {
  tbname: 'T_resume',
  mainID: 'uid',
  rights: 'writerAndAdministrator',
  closedToTrial: true,
  // a visitor with a link sees no identity papers, no photos of them (`files`), and no bank accounts
  hiddenFromVisitors: ['selfCertify', 'payAccount', 'files'],
  upfileTitle: '上传证件照片/文件等',
  tb_options: {
    tbname: '简历',
    ...sheet(),
    columns: [
      col('name', '姓名', 'text'),
      col('sex', '性别', 'radioGroup', { defaultVal: '0', items: choices({ 女: '0', 男: '1' }) }),
      col('birthday', '生日', 'date', birthday),
      col('telphone', '手机', 'text', { ...phone, placeholder: '输入手机号' }),
      col('city', '现在城市', 'city'),
      col('address', '现在地址', 'textarea'),
      col('selfCertify', '身份证明', 'array', { items: identityFields() }),
      col('skillCertify', '学历技能', 'array', { items: skillFields() }),
      col('resume', '工作简历', 'array', { items: careerFields() }),
      col('payAccount', '结算账号', 'array', { items: payAccountFields() }),
      col('remark1', '自我介绍', 'textarea', { maxlength: '-1', placeholder: '请输入自我介绍', autoHeight: true }),
      col('salary', '期望月薪', 'text', { placeholder: '输入月薪,多个用逗号分隔' }),
      col('position', '期望职位', 'text', { placeholder: '输入职位,多个用逗号分隔' }),
      ...personBookkeeping({ up_time: shown }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '姓名', 'name'),
      slot('图标'),
      slot('分类'),
      labelledSlot('其它', '性别', 'sex'),
      labelledSlot('其它', '生日', 'birthday'),
      labelledSlot('其它', '手机', 'telphone'),
      labelledSlot('其它', '现在城市', 'city'),
      labelledSlot('其它', '现在地址', 'address'),
      labelledSlot('其它', '期望职位', 'position'),
      labelledSlot('其它', '期望薪资', 'salary'),
      labelledSlot('其它', '更新时间', 'up_time'),
    ],
  },
  defaultData: {},
} satisfies TableData
