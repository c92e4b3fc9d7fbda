#!/bin/sh
# The importer "CSV". The client starts importers in the folder of its programs, so the store needs to hold only these lines.
exec ./zrk-pupils "$@"
