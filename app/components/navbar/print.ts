import { toast } from '#app/kit/dialogs.ts'

/** Offers the print terminals that were there lately. */
export function getOnline() {
  toast('打印还没有上线')
}

/** Sends a print order for a print job. */
export function TBprint1(_id: string) {
  toast('打印还没有上线')
}
