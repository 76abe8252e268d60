import type { Config } from '../common/config';
import type { ArchiveShelf } from './archives/ArchiveShelf';
import type { Unpackings } from './archives/Unpackings';
import type { CodeGuard } from './CodeGuard';
import type { ReportTable } from './collectors/ReportTable';
import type { Control } from './control/Control';
import type { OfficePages } from './media/OfficePages';
import type { PdfConversions } from './media/PdfConversions';
import type { PictureReader } from './media/PictureReader';
import type { ScaledPictures } from './media/ScaledPictures';
import type { OfflineDownloads } from './offline/OfflineDownloads';
import type { SignedLinks } from './SignedLinks';
import type { DocumentPasses } from './safebox/DocumentPasses';
import type { SafeKeys } from './safebox/SafeKeys';
import type { VerifyCodes } from './safebox/VerifyCodes';
import type { Store } from './store/Store';
import type { UpdateOffers } from './updates/UpdateOffers';

/** What commands and pages work with. */
export interface Cloud {
  config: Config;
  store: Store;
  reports: ReportTable;
  control: Control;
  links: SignedLinks;
  codes: CodeGuard;
  safeKeys: SafeKeys;
  documentPasses: DocumentPasses;
  verifyCodes: VerifyCodes;
  offline: OfflineDownloads;
  officePages: OfficePages;
  pdfConversions: PdfConversions;
  pictureReader: PictureReader;
  scaledPictures: ScaledPictures;
  archives: ArchiveShelf;
  unpackings: Unpackings;
  updateOffers: UpdateOffers;
}
