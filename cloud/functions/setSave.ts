/** Saves or deletes a voucher: the record, its lines, and what they move, all of it or nothing. */
import { now } from '#model/clock.ts'
import type { Call } from '#cloud/call.ts'
import { clerkFor } from '#cloud/posting/clerk.ts'
import { removeVoucher } from '#cloud/posting/remove.ts'
import { saveVoucher } from '#cloud/posting/save.ts'
import { voucherOf } from '#cloud/posting/vouchers.ts'
import { Refusal } from '#cloud/store/index.ts'
