import { RIGHTS_CHANGES, withRights } from '#model/rights.ts'
import { lockRows } from '#cloud/store/index.ts'
import { targetsOf } from './targets.ts'
import { contentOf } from './ordinary.ts'
import type { Writer } from '#cloud/caller/writer.ts'

/** A form sends only the rights that its user has changed, so two users can edit the same position at the same time. */
export const changeRights: Writer = async (write, writeAsUsual) => {
  const { db, datar } = write
  const { [RIGHTS_CHANGES]: changes, ...content } = contentOf(datar.contentObj)
  const send = (contentObj: object) => writeAsUsual({ ...write, datar: { ...datar, contentObj } })
  if (!Array.isArray(changes)) return send(content)
  const [position] = await lockRows(db, datar.tbname, await targetsOf(write))
  return send({ ...content, permission: withRights(position?.permission, changes.filter(Boolean)) })
}
