import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { toast } from '#app/kit/dialogs.ts'

/** Makes a link to the records and shows it as a poster. */
export function share1(_records: Doc | Doc[], _fa: PageData) {
  toast('分享还没有上线')
}
